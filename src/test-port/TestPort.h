#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "interprocess/IpcMessage.h"

namespace testport {

// Connects a process of the client with the component test. The other classes of this folder tell the test
// what happens, and register what they do when the test asks for it. One object a process.
class TestPort {
public:
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    using Sender = std::function<void(const IpcMessage&)>;

    static TestPort& instance();

    // May be called on any thread. Messages wait until the process has links.
    void tell(const IpcMessage& message);
    // Registers what the main thread does when the test sends such a record. The last handler counts.
    template <typename Record>
    void on(std::function<void(const Record&)> handler) {
        const std::lock_guard lock(_mutex);
        _handlers[IpcMessage(Record{}).index()] = [handler = std::move(handler)](const IpcMessage& message) {
            handler(std::get<Record>(message));
        };
    }

    // For the links. An agent's process has a second object for its session. The latest one sends.
    void addSender(const void* links, Sender sender);
    void removeSender(const void* links);
    void onMessage(const IpcMessage& message);

private:
    using Handler = std::function<void(const IpcMessage&)>;

    std::mutex _mutex;
    std::vector<std::pair<const void*, Sender>> _senders;
    std::vector<IpcMessage> _waiting;
    std::map<std::size_t, Handler> _handlers;
};

} // namespace testport
