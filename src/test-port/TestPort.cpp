#include "test-port/TestPort.h"

#include <utility>

namespace testport {

TestPort& TestPort::instance() {
    static TestPort port;
    return port;
}

void TestPort::tell(const IpcMessage& message) {
    const std::lock_guard lock(_mutex);
    _sender ? _sender(message) : _waiting.push_back(message);
}

void TestPort::setSender(Sender sender) {
    const std::lock_guard lock(_mutex);
    _sender = std::move(sender);
    if (!_sender) return;
    for (const auto& message : std::exchange(_waiting, {})) _sender(message);
}

void TestPort::onMessage(const std::string& json) {
    const auto message = persistence::json_deserialize(json);
    if (!message) return;
    Handler handler;
    {
        const std::lock_guard lock(_mutex);
        const auto found = _handlers.find(message->index());
        if (found != _handlers.end()) handler = found->second;
    }
    if (handler) handler(*message);
}

} // namespace testport
