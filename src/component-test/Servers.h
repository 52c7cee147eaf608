#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include <rapidjson/document.h>

namespace componenttest {

// The service's servers as a test has them: a program that takes commands and tells all that it hears from
// clients.
class Servers final {
public:
    // Both on a thread of this object.
    using Listener = std::function<void(const rapidjson::Value& event)>;
    using Loss = std::function<void()>;

    // The address is a host and a port. Throws when nobody answers there.
    Servers(std::string address, Listener listener, Loss onLost);
    ~Servers();
    Servers(const Servers&) = delete;
    Servers& operator=(const Servers&) = delete;

    const std::string& address() const { return _address; }
    // The answer to a command. Throws when it isn't taken.
    std::string tell(const std::string& command) const;

private:
    struct Events;

    void listen();

    const std::string _address;
    const Listener _listener;
    const Loss _onLost;
    std::atomic<bool> _isLeaving = false;
    const std::unique_ptr<Events> _events;
    std::thread _thread;
};

} // namespace componenttest
