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
    terminate();
    if (auto* const owner = delegate(); owner && notify) owner->onApplicationStopped(*this);
    actor.subscribe<Tick>([this, &actor](const Tick& tick) {
        if (launch(tick.sessionId)) actor.become(&AbstractLaunchActor::stateWaitingForConnection);
    });
}

void AbstractLaunchActor::stateWaitingForConnection(Actor& actor) {
    _waitingTicks = 0;
    if (auto* const owner = delegate()) owner->onApplicationLaunched(*this);
    actor.subscribe<Connected>([&](const auto&) { actor.become(&AbstractLaunchActor::stateRunning); });
    const auto look = [this, &actor](const auto&) {
        if (isRunning() && ++_waitingTicks < longestWait) return;
        _logger.warning("app ('%s') connection timed out", kind());
        actor.become(&AbstractLaunchActor::stateLaunching, true);
    };
    actor.subscribe<Tick>(look);
    // A program that crashes as soon as it has its link may lose it before the state has changed.
    actor.subscribe<Disconnected>(look);
}

void AbstractLaunchActor::stateRunning(Actor& actor) {
    _logger.info("app ('%s') running at: '%d'", kind(), static_cast<int>(sessionId()));
    if (auto* const owner = delegate()) owner->onApplicationRunning(*this);
    actor.subscribe<Disconnected>([this, &actor](const auto&) {
        _logger.debug("Disconnected: app ('%s') running at: '%d'", kind(), static_cast<int>(sessionId()));
        actor.become(&AbstractLaunchActor::stateLaunching, true);
    });
}

} // namespace interprocess
