#pragma once

namespace network {

// What keeps the client from the service's servers, as far as its last attempt tells. The customer reads a
// text for each, with what may help.
enum class Hindrance {
    None,
    Network,
    Proxy,
    ProxyPassword,
    // The network lets nobody through who has not signed in on a page of its own.
    SignInPage,
    // A proxy has an order not to let us through.
    Blocked,
    Clock,
    // Somebody else answers in the service's place.
    Certificate,
    Servers,
    // The servers know no session for it. Trying again would not help, and some day it is somebody else's.
    SupportKey,
};

// What it means that somebody answers with such an HTTP status, and not with what the service would say.
Hindrance toHindrance(unsigned httpStatus);

const char* toString(Hindrance hindrance);

} // namespace network
