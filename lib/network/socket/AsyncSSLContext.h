#pragma once

#include <functional>
#include <memory>
#include <thread>

namespace boost::asio::ssl {
class context;
}

namespace network {

class AsyncService;

// The TLS settings that all connections share, with the authorities to trust. Reading those takes the
// processor some 30 ms, so it is done for the first connection that needs them, on a thread of its own.
class AsyncSSLContext final {
public:
    using Context = boost::asio::ssl::context;

    explicit AsyncSSLContext(std::shared_ptr<AsyncService> service);
    ~AsyncSSLContext();
    AsyncSSLContext(const AsyncSSLContext&) = delete;
    AsyncSSLContext& operator=(const AsyncSSLContext&) = delete;

    // Null when OpenSSL could not make it.
    void get(std::function<void(Context*)> done);

private:
    struct State;

    const std::shared_ptr<AsyncService> _service;
    const std::shared_ptr<State> _state;
    std::thread _maker;
};

} // namespace network
