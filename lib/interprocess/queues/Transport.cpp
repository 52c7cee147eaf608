#include "interprocess/queues/Transport.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "common/ParseJson.h"
#include "common/logging/Masking.h"
#include "interprocess/queues/AsynchronousDataLink.h"
#include "interprocess/queues/Command.h"
#include "text/Random.h"
#include "text/json/JsonRecord.h"

using namespace std::chrono_literals;

namespace interprocess {

// {"data":{"id":"aB3","json":"...","$":"Message"}}
namespace envelope {

struct Message {
    std::string id;
    std::string json;
};
struct Ack {
    std::string id;
};
using Data = std::variant<Message, Ack>;

JSON_RECORD(Message, id, json)
JSON_RECORD(Ack, id)

} // namespace envelope

namespace {

constexpr std::size_t idLength = 10;
constexpr auto repeatPeriod = 1s;
constexpr auto longestWait = 5s;

std::string wrap(const std::string& id, const std::string& json) {
    return persistence::serializeUnder("data", envelope::Data(envelope::Message{id, json}));
}

} // namespace

Transport::Transport(std::unique_ptr<IConnection> connection, std::unique_ptr<common::ITaskQueue> queue,
                     std::unique_ptr<common::ILogger> logger)
    : _connection(std::move(connection)), _queue(std::move(queue)), _logger(std::move(logger)) {
    _connection->setDelegate(this);
}

Transport::~Transport() {
    _connection->setDelegate(nullptr);
    _queue->finish([] {}, true);
}

bool Transport::fits(const std::string& json, const std::string& from, const std::string& to) {
    const auto room = DataLinkFrame::room(AsynchronousDataLink::maxMessageSize, from, to);
    // The two wrappings can make a text up to seven times as long. A text that has room even then is not
    // measured.
    constexpr std::size_t wrapping = 200, longest = 7;
    if (json.size() > room) return false;
    if (json.size() * longest + wrapping < room) return true;
    return protocol::toJson(protocol::Data{wrap(std::string(idLength, 'x'), json)}).size() <= room;
}

void Transport::connect(const std::string& peerName, Callback done) {
    _connection->connect(peerName, std::move(done));
}

void Transport::disconnect() {
    _connection->disconnect();
}

void Transport::listen() {
    _connection->listen();
}

ITransport::Result Transport::send(const std::string& json, DeliveryMode mode, Callback done) {
    if (_logger->level() <= common::ILogger::Level::Trace) {
        _logger->trace("send message: '%s'", common::maskJson(json).c_str());
    }
    const auto id = common::util::generateRandomString(idLength);
    auto envelope = wrap(id, json);
    const auto result = _connection->send(envelope);
    if (mode == DeliveryMode::Unacknowledged) {
        if (done) done(result == Result::Sent);
        return result;
    }
    if (_unconfirmed.empty()) {
        _queue->push([this](bool& runAgain, std::uint32_t) { runAgain = repeatUnconfirmed(); },
                     std::chrono::milliseconds(repeatPeriod).count());
    }
    _unconfirmed.push_back({id, std::move(envelope), std::move(done), Clock::now()});
    return result;
}

bool Transport::repeatUnconfirmed() {
    const auto now = Clock::now();
    for (auto message = _unconfirmed.begin(); message != _unconfirmed.end();) {
        if (now - message->sentAt <= longestWait) {
            _connection->send(message->envelope);
            ++message;
            continue;
        }
        const auto done = std::move(message->done);
        message = _unconfirmed.erase(message);
        if (done) done(false);
    }
    return !_unconfirmed.empty();
}

bool Transport::sendSync(const std::string& json) {
    return _connection->sendSync(wrap(common::util::generateRandomString(idLength), json));
}

bool Transport::isLinkTo(const PeerProcess& process) {
    return _connection->isLinkTo(process);
}

std::string Transport::localName() const {
    return _connection->localName();
}

std::string Transport::peerName() const {
    return _connection->peerName();
}

bool Transport::open(const std::string& envelope, std::string& json) {
    rapidjson::Document document;
    envelope::Data data;
    if (!persistence::parseJson(envelope, document)) return false;
    if (!persistence::JsonObjectReader(document).read("data", data).ok()) return false;
    if (auto* const message = std::get_if<envelope::Message>(&data)) {
        json = std::move(message->json);
        return true;
    }
    const auto& id = std::get<envelope::Ack>(data).id;
    const auto confirmed = std::find_if(_unconfirmed.begin(), _unconfirmed.end(),
                                        [&](const auto& message) { return message.id == id; });
    if (confirmed == _unconfirmed.end()) return false;
    const auto done = std::move(confirmed->done);
    _unconfirmed.erase(confirmed);
    if (done) done(true);
    return false;
}

void Transport::onDisconnected(IConnection&) {
    if (auto* const owner = delegate()) owner->onDisconnected(*this);
}

void Transport::onConnected(IConnection&) {
    if (auto* const owner = delegate()) owner->onConnected(*this);
}

void Transport::onListening(IConnection&) {
    if (auto* const owner = delegate()) owner->onListening(*this);
}

void Transport::onConnectRequest(IConnection&, const std::string& name,
                                 std::shared_ptr<const PeerProcess> process) {
    if (auto* const owner = delegate()) owner->onConnectRequest(*this, name, std::move(process));
}

void Transport::onData(IConnection&, const std::string& envelope) {
    std::string json;
    auto* const owner = delegate();
    if (owner && open(envelope, json)) owner->onMessage(*this, json);
}

void Transport::onSyncData(IConnection&, const std::string& envelope) {
    std::string json;
    auto* const owner = delegate();
    if (owner && open(envelope, json)) owner->onSyncMessage(*this, json);
}

} // namespace interprocess
