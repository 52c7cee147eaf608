#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "interprocess/IpcMessage.h"

namespace testport {

// A process's connection with the component test: what stands around the process says here what goes on, and
// does what the test asks for. There is one in each process of a client that is being tested.
class TestPort {
public:
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    using Sender = std::function<void(const IpcMessage&)>;

    static TestPort& instance();

    // On any thread. What is said before there are links waits for them.
    void tell(const IpcMessage& message);
    // For what has been asked on the main thread. The last handler for a record counts.
    template <typename Record>
    void on(std::function<void(const Record&)> handler) {
        const std::lock_guard lock(_mutex);
        _handlers[IpcMessage(Record{}).index()] = [handler = std::move(handler)](const IpcMessage& message) {
            handler(std::get<Record>(message));
        };
    }

    // For the links. Those of a session inside an agent stand beside the agent's; the latest ones speak.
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
