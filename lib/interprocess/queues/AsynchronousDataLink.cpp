#include "interprocess/queues/AsynchronousDataLink.h"

#include <chrono>
#include <utility>

#include "common/logging/Masking.h"
#include "windows.h"

using namespace std::chrono_literals;

namespace interprocess {
namespace {

constexpr std::int64_t period = 100;
// The next look comes sooner when the inbox was half full.
constexpr std::int64_t busyPeriod = 10;
constexpr int many = AsynchronousDataLink::maxMessages / 2;
constexpr auto longestWait = 6s;
constexpr DWORD shortWait = 10;

bool isHeartbeat(const protocol::Command& command) {
    return std::holds_alternative<protocol::Ping>(command) || std::holds_alternative<protocol::Pong>(command);
}

} // namespace

AsynchronousDataLink::AsynchronousDataLink(std::unique_ptr<DataLink> dataLink,
                                           std::unique_ptr<common::ITaskQueue> queue,
                                           std::unique_ptr<common::ILogger> logger)
    : _dataLink(std::move(dataLink)), _queue(std::move(queue)), _logger(std::move(logger)) {
    _logger->trace("Constructing asynchronous datalink, name: %s", name().c_str());
}

AsynchronousDataLink::~AsynchronousDataLink() {
    _logger->trace("Destroying asynchronous datalink, name: %s", name().c_str());
    stop();
}

bool AsynchronousDataLink::init() {
    _logger->trace("Initializing asynchronous datalink, name: %s", name().c_str());
    if (!_dataLink->init(maxMessages, maxMessageSize)) {
        _logger->error("unable to initialize data link");
        return false;
    }
    pollAfter(period);
    return true;
}

bool AsynchronousDataLink::stop() {
    if (!Stoppable::stop()) return false;
    _logger->trace("Stopping asynchronous datalink, name: %s", name().c_str());
    _queue->finish([] {}, true);
    _dataLink->stop();
    return true;
}

void AsynchronousDataLink::pollAfter(std::int64_t milliseconds) {
    _queue->push(
        [this] {
            const bool isBusy = take() >= many;
            notify(&IAsynchronousDataLinkClient::onTick);
            pollAfter(isBusy ? busyPeriod : period);
        },
        milliseconds, common::ITaskQueue::TaskPriority::Highest);
}

// Takes one full inbox at most, since the other processes write on meanwhile and this process has other work.
int AsynchronousDataLink::take() {
    int taken = 0;
    while (taken < static_cast<int>(maxMessages)) {
        const auto frame = _dataLink->receive();
        if (!frame) break;
        ++taken;
        handle(*frame);
    }
    return taken;
}

DataLinkFrame AsynchronousDataLink::frameTo(const std::string& to, const std::string& json) {
    DataLinkFrame frame;
    frame.from = name();
    frame.to = to;
    frame.id = ++_lastId;
    frame.payload = json;
    return frame;
}

DataLink::Result AsynchronousDataLink::send(const std::string& to, const std::string& json, bool toListener,
                                            bool quiet) {
    auto frame = frameTo(to, json);
    frame.toListener = toListener;
    return _dataLink->send(frame, quiet);
}

bool AsynchronousDataLink::sendSync(const std::string& to, const std::string& json,
                                    const std::function<bool()>& isThere) {
    auto frame = frameTo(to, json);
    frame.sync = true;
    const auto deadline = std::chrono::steady_clock::now() + longestWait;
    const auto canWait = [&] { return std::chrono::steady_clock::now() < deadline && isThere(); };

    Result result;
    while ((result = _dataLink->send(frame, false)) == Result::Busy && canWait()) Sleep(shortWait);
    if (result != Result::Sent) return false;

    _unacknowledged.insert(frame.id);
    while (true) {
        // Asked before the inbox is read, so that the last words of a process that has ended are there.
        const bool goesOn = canWait();
        take();
        if (_unacknowledged.count(frame.id) == 0) return true;
        if (!goesOn) break;
        Sleep(shortWait);
    }
    _unacknowledged.erase(frame.id);
    _logger->error("Get ack msg timeout. Id: %lld Message: %s", static_cast<long long>(frame.id),
                   common::maskJson(json).c_str());
    return false;
}

void AsynchronousDataLink::handle(const DataLinkFrame& frame) {
    ReceivedCommand received{frame.from, frame.toListener, {}};
    if (!protocol::fromJson(frame.payload, received.command)) {
        // The text may hold a secret, so the log gets only its length.
        return _logger->error("Could not deserialize msg: %zu bytes from %s", frame.payload.size(),
                              frame.from.c_str());
    }
    if (!isHeartbeat(received.command) && _logger->level() <= common::ILogger::Level::Trace) {
        _logger->trace("Received msg from: %s Id: %lld Message: %s Sync: %d Ack: %d", frame.from.c_str(),
                       static_cast<long long>(frame.id), common::maskJson(frame.payload).c_str(), frame.sync,
                       frame.ack);
    }
    if (!frame.sync) return notify(&IAsynchronousDataLinkClient::onReceive, received);
    if (frame.ack) {
        _unacknowledged.erase(frame.id);
        return;
    }
    auto acknowledgement = frame;
    acknowledgement.from = name();
    acknowledgement.to = frame.from;
    acknowledgement.toListener = false;
    acknowledgement.ack = true;
    _dataLink->send(acknowledgement, false);
    notify(&IAsynchronousDataLinkClient::onSyncReceive, received);
}

} // namespace interprocess
