#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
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

    // For the links.
    void setSender(Sender sender);
    void onMessage(const std::string& json);

private:
    using Handler = std::function<void(const IpcMessage&)>;

    std::mutex _mutex;
    Sender _sender;
    std::vector<IpcMessage> _waiting;
    std::map<std::size_t, Handler> _handlers;
};

} // namespace testport
