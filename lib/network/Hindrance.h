#pragma once

namespace network {

// What keeps the client from the servers, judged by its last attempt. The customer reads a text for each
// value, with what may help.
enum class Hindrance {
    None,
    Network,
    Proxy,
    ProxyPassword,
    // The network wants its users to sign in on a web page first.
    SignInPage,
    // A proxy has a rule that blocks the client.
    Blocked,
    Clock,
    // Another computer answers in place of the servers, with a certificate of its own.
    Certificate,
    Servers,
    // The servers know no session with the support key. Another attempt would not help: later the key may
    // belong to the session of another customer.
    SupportKey,
};

// Explains an HTTP status that the servers would not send for the client's request.
Hindrance toHindrance(unsigned httpStatus);

const char* toString(Hindrance hindrance);

} // namespace network
