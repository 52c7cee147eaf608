#pragma once

#include <memory>

#include "common/logging/ILogger.h"
#include "common/tasks/Actor.h"
#include "interprocess/launch/ILaunchActor.h"
#include "system/Sessions.h"

namespace interprocess {

// The states that both ways of starting a program share: launching, waiting for the link, running.
class AbstractLaunchActor : public ILaunchActor {
public:
    // The logger must outlive the actor.
    AbstractLaunchActor(helper::ApplicationType type, std::unique_ptr<common::ITaskQueue> queue,
                        common::ILogger& logger);

    // ILaunchActor
    void connected() override;
    void disconnected() override;
    void tick(DWORD sessionId) override;
    DWORD sessionId() const override { return common::wts::noSession; }
    helper::ApplicationType applicationType() const override { return _type; }

protected:
    const char* kind() const { return helper::toString(_type); }
    common::ILogger& logger() const { return _logger; }

private:
    using Actor = common::Actor<AbstractLaunchActor>;

    struct Connected {};
    struct Disconnected {};
    struct Tick {
        DWORD sessionId;
    };

    void stateLaunching(Actor& actor, bool notify);
    void stateWaitingForConnection(Actor& actor);
    void stateRunning(Actor& actor);

    // False when it has to be tried again at the next tick.
    virtual bool launch(DWORD sessionId) = 0;
    // Ends what may be left of the program.
    virtual void terminate() = 0;
    // Whether the program can still make its link.
    virtual bool isRunning() const = 0;

    const helper::ApplicationType _type;
    common::ILogger& _logger;
    int _waitingTicks = 0;
    Actor _actor;
};

} // namespace interprocess
