#include "Link.h"

namespace {

// When so many messages wait for a client, no more are read from it.
constexpr std::size_t longestQueue = 64;

// During a session, a client sends a message every three seconds. A process that hangs keeps its connection
// open, so silence ends the link.
constexpr auto longestSilence = std::chrono::seconds(20);

} // namespace

Link::Link(std::shared_ptr<Service> service, std::shared_ptr<ClientStream> stream, std::string name)
    : Socket(std::move(stream)),
      _service(std::move(service)),
      _name(std::move(name)),
      _number(++_service->lastLink),
      _holdsSession(_name == sessionPath) {}

// Does nothing if the link was already removed from the list.
Link::~Link() {
    leave();
}

void Link::leave() {
    _service->links.erase(_number);
    if (_holdsSession) _service->sessions.leave(*this);
    // Another link of the same agent may have replaced this one.
    if (_device && _device->isWith(*this)) _device->leave();
    _device = nullptr;
}

void Link::run(const Request& request, Yield yield) {
    accept(request.header(), yield, _holdsSession ? longestSilence : websocket::stream_base::none());
    _service->links[_number] = this;
    report(_name, {}, "opened");
    _service->tellState();
    if (!request.field(http::field::authorization).empty()) {
        _device = _service->devices.join(*this, request);
        report(_device ? _device->name() : "unknown token", {});
        if (!_device) close();
    }
    while (auto message = receive(yield)) {
        take(std::move(*message));
        waitForQueue(longestQueue, yield);
    }
    leave();
    report(_name, {}, ending());
    _service->tellState();
}

void Link::take(Message message) {
    if (_holdsSession) {
        const auto name = _service->sessions.take(*this, message.data);
        if (!name.empty()) report(name, message.data.size());
        return;
    }
    if (_device) {
        // Another link of the same agent may have replaced this one.
        if (!_device->isWith(*this)) return;
        const auto name = _device->take(message.data);
        if (!name.empty()) report(name, message.data.size());
        return;
    }
    report(message.isBinary ? "binary message" : "text message", message.data.size());
    if (_service->behaviour.echoes) send(std::move(message));
}

void Link::report(const std::string& name, std::optional<std::uint64_t> size, const std::string& note) const {
    _service->report({"link " + std::to_string(_number), name, size, note, client()});
}
