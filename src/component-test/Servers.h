#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include <rapidjson/document.h>

namespace componenttest {

// The connection to the program that plays the servers. It accepts commands, and reports the messages of all
// clients.
class Servers final {
public:
    // Both functions are called on a thread of this object.
    using Listener = std::function<void(const rapidjson::Value& event)>;
    using Loss = std::function<void()>;

    // The address is a host and a port. Throws when no program answers there.
    Servers(std::string address, Listener listener, Loss onLost);
    ~Servers();
    Servers(const Servers&) = delete;
    Servers& operator=(const Servers&) = delete;

    const std::string& address() const { return _address; }
    // Returns the answer to a command. Throws when the command fails.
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
