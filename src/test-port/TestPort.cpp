/*
 * Routes messages between a process and the component test: tell() sends through the newest
 * sender, and onMessage() runs the handler for the record's type.
 */
#include "test-port/TestPort.h"

#include <algorithm>

namespace testport {

TestPort& TestPort::instance() {
    static TestPort port;
    return port;
}

void TestPort::tell(const IpcMessage& message) {
    const std::lock_guard lock(_mutex);
    _senders.empty() ? _waiting.push_back(message) : _senders.back().second(message);
}

void TestPort::addSender(const void* links, Sender sender) {
    const std::lock_guard lock(_mutex);
    // Kept messages go out under the lock before the sender is listed, so no newer one overtakes
    // them.
    for (const auto& message : std::exchange(_waiting, {})) sender(message);
    _senders.emplace_back(links, std::move(sender));
}

void TestPort::removeSender(const void* links) {
    const std::lock_guard lock(_mutex);
    _senders.erase(std::remove_if(_senders.begin(), _senders.end(),
                                  [links](const auto& sender) { return sender.first == links; }),
                   _senders.end());
}

void TestPort::onMessage(const IpcMessage& message) {
    Handler handler;
    {
        const std::lock_guard lock(_mutex);
        const auto found = _handlers.find(message.index());
        if (found != _handlers.end()) handler = found->second;
    }
    // Called after the lock is released, since a handler may call tell(), which takes the same
    // mutex.
    if (handler) handler(message);
}

} // namespace testport
