#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/params/IParams.h"
#include "interprocess/launch/AbstractLaunchActor.h"
#include "system/ComponentInfo.h"
#include "system/SessionProcesses.h"

namespace interprocess {

// Starts the program on the desktop of a Windows session, as soon as its user has one. First it ends all
// processes of this kind, which a former session may have left. So a process checker must not keep the same
// program running.
class LaunchInSessionActorWin final : public AbstractLaunchActor {
public:
    // With the rights of the session's user, or of the system.
    enum class Account { User, System };

    LaunchInSessionActorWin(helper::ApplicationType type, std::unique_ptr<common::ITaskQueue> queue,
                            common::ILogger& logger, common::IParams& params, Account account,
                            DWORD sessionId);
    ~LaunchInSessionActorWin() override;

    // ILaunchActor
    std::string name() const override;
    DWORD sessionId() const override { return _sessionId; }

private:
    using Change = common::SessionChangeEvent;

    // AbstractLaunchActor
    bool launch(DWORD sessionId) override;
    void terminate() override;
    bool isRunning() const override;

    bool isDesktopReady(DWORD sessionId);
    void handleSessionChangeEvent(Change change);
    std::vector<std::wstring> buildArguments() const;

    common::IParams& _params;
    const Account _account;
    // Makes the pauses between failed starts longer and longer.
    helper::ComponentInfo _pace;
    DWORD _sessionId;
    DWORD _process = common::wts::noProcess;
    // False from a lock or a sign-out until the next unlock or sign-in.
    bool _isDesktopActive = true;
    // Windows is shutting down, which may still be called off.
    bool _isClosing = false;
    bool _isWaitingLogged = false;
    common::events::IEventBus::Connection _changes;
};

} // namespace interprocess
