#pragma once

#include <memory>

namespace boost::asio::ssl {
class context;
}

namespace network {

// The TLS settings of all connections, with the trusted authorities. They are read for the first connection
// that needs them.
class AsyncSSLContext final {
public:
    using Context = boost::asio::ssl::context;

    AsyncSSLContext();
    ~AsyncSSLContext();

    // Returns null when OpenSSL could not make the settings.
    Context* get();

private:
    std::unique_ptr<Context> _context;
};

} // namespace network
