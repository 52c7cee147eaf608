#include "Link.h"

namespace {

// So many messages may wait for a client; then no more is read from it.
constexpr std::size_t longestQueue = 64;

} // namespace

Link::Link(std::shared_ptr<Service> service, std::shared_ptr<ClientStream> stream, std::string name)
    : Socket(std::move(stream)),
      _service(std::move(service)),
      _name(std::move(name)),
      _number(++_service->lastLink),
      _holdsSession(_name == sessionPath) {}

// Unless it has left the list already.
Link::~Link() {
    leave();
}

void Link::leave() {
    _service->links.erase(_number);
    if (_holdsSession) _service->sessions.leave(*this);
}

void Link::run(const Request::Header& upgrade, Yield yield) {
    accept(upgrade, yield);
    _service->links[_number] = this;
    report(_name, {}, "opened");
    _service->tellState();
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
    report(message.isBinary ? "binary message" : "text message", message.data.size());
    if (_service->manners.echoes) send(std::move(message));
}

void Link::report(const std::string& name, std::optional<std::uint64_t> size, const std::string& note) const {
    _service->report({"link " + std::to_string(_number), name, size, note, client()});
}
