#include "interprocess/launch/AbstractLaunchActor.h"

#include <utility>

namespace interprocess {
namespace {

// In ticks. A program without a link by then is started anew.
constexpr int longestWait = 10;

} // namespace

AbstractLaunchActor::AbstractLaunchActor(helper::ApplicationType type,
                                         std::unique_ptr<common::ITaskQueue> queue, common::ILogger& logger)
    : _type(type), _logger(logger), _actor(this, std::move(queue)) {
    _actor.become(&AbstractLaunchActor::stateLaunching, false);
}

void AbstractLaunchActor::connected() {
    _actor.post(Connected{});
}

void AbstractLaunchActor::disconnected() {
    _actor.post(Disconnected{});
}

void AbstractLaunchActor::tick(DWORD sessionId) {
    _actor.post(Tick{sessionId});
}

void AbstractLaunchActor::stateLaunching(Actor& actor, bool notify) {
    kill();
    if (auto* const owner = delegate(); owner && notify) owner->onApplicationStopped(*this);
    actor.subscribe<Tick>([this, &actor](const Tick& tick) {
        if (launch(tick.sessionId)) actor.become(&AbstractLaunchActor::stateWaitingForConnection);
    });
}

void AbstractLaunchActor::stateWaitingForConnection(Actor& actor) {
    _waitingTicks = 0;
    if (auto* const owner = delegate()) owner->onApplicationLaunched(*this);
    actor.subscribe<Connected>([&](const auto&) { actor.become(&AbstractLaunchActor::stateRunning); });
    actor.subscribe<Tick>([this, &actor](const auto&) {
        if (isRunning() && ++_waitingTicks < longestWait) return;
        _logger.warning("app ('%s') connection timed out", kind());
        terminate();
        actor.become(&AbstractLaunchActor::stateLaunching, true);
    });
}

void AbstractLaunchActor::stateRunning(Actor& actor) {
    _logger.info("app ('%s') running at: '%d'", kind(), static_cast<int>(sessionId()));
    if (auto* const owner = delegate()) owner->onApplicationRunning(*this);
    actor.subscribe<Disconnected>([this, &actor](const auto&) {
        _logger.debug("Disconnected: app ('%s') running at: '%d'", kind(), static_cast<int>(sessionId()));
        terminate();
        actor.become(&AbstractLaunchActor::stateLaunching, true);
    });
}

} // namespace interprocess
