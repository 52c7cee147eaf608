#pragma once

#include "Service.h"
#include "Socket.h"

// An open WebSocket to a client. The servers send their orders on it.
class Link : public Socket, private Session::Client {
public:
    Link(std::shared_ptr<Service> service, std::shared_ptr<ClientStream> stream, std::string name);
    ~Link() override;

    const std::string& name() const { return _name; }
    std::chrono::system_clock::time_point since() const { return _since; }

    // Returns when the link is closed.
    void run(const Request& request, Yield yield);

private:
    // Session::Client
    void sendMessage(std::string message) override { send({std::move(message), true}); }
    void dismiss() override { close(); }

    void take(Message message);
    void leave();
    void report(const std::string& name, std::optional<std::uint64_t> size,
                const std::string& note = {}) const;

    const std::shared_ptr<Service> _service;
    const std::string _name;
    const unsigned _number;
    const bool _holdsSession;
    // The device, if the client is an agent.
    Device* _device = nullptr;
    const std::chrono::system_clock::time_point _since = std::chrono::system_clock::now();
};
