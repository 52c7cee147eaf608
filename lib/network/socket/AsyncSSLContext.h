#pragma once

#include <memory>

namespace boost::asio::ssl {
class context;
}

namespace network {

// The TLS settings that all connections share, with the authorities to trust. Reading those takes the
// processor some 30 ms, so it is done for the first connection that needs them.
class AsyncSSLContext final {
public:
    using Context = boost::asio::ssl::context;

    AsyncSSLContext();
    ~AsyncSSLContext();

    // Null when OpenSSL could not make it.
    Context* get();

private:
    std::unique_ptr<Context> _context;
};

} // namespace network
