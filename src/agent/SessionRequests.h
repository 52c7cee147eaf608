#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "agent/BackendMessages.h"
#include "agent/IApiEndpointCalls.h"
#include "agent/IAppletController.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/IpcMessage.h"

namespace solvane::unattended {

class SessionController;

// Who wants a session with this computer, and who gets it: there is one at a time, and from the moment that
// it is being prepared. Whoever is refused has their turn when it is over, the last one only.
class SessionRequests {
public:
    // All outlive the object but for the controller. `onJoinFailed` is for the person at the computer, whose
    // key has led to no session. `onFree` is called each time that nobody has the computer any more, and
    // nobody waits for it.
    using JoinFailure = interprocess::ipcmessages::AppletDownloadStatus::Status;

    SessionRequests(SessionController& link, common::IParams& params, common::ITaskQueue& queue,
                    IApiEndpointCalls& calls, std::unique_ptr<IAppletController> applets,
                    std::function<void(JoinFailure why)> onJoinFailed, std::function<void()> onFree);

    void request(const vdkcommands::DownloadApplet& request);
    // The person at the computer has the key to a session.
    void join(const std::string& pinCode);

    void onStarted();
    void onEnded();
    // From now on nothing begins.
    void close();

    bool isBusy() const { return _state != State::Free; }
    bool isRunning() const { return _state == State::Running; }

private:
    enum class State { Free, Preparing, Running };

    int beginPreparation();
    void prepare(int preparation, const std::optional<std::string>& paramsUrl);
    // Only if it is still the one that counts. Whoever waits for it is told why.
    void giveUp(int preparation, const std::string& reason, JoinFailure why = JoinFailure::Failed);
    // Whoever waits comes next.
    void makeRoom();
    void refuse();

    SessionController& _link;
    common::IParams& _params;
    common::ITaskQueue& _queue;
    IApiEndpointCalls& _calls;
    common::Logger _logger{"SessionRequests"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    State _state = State::Free;
    bool _isClosed = false;
    // The one that is being prepared is for the person at the computer.
    bool _isJoining = false;
    // The latest; the answers to an earlier one are void.
    int _preparation = 0;
    // Where the session begins that comes next.
    std::optional<std::string> _waiting;
    // And that of the one which runs or is being prepared.
    std::optional<std::string> _present;
    const std::unique_ptr<IAppletController> _applets;
    const std::function<void(JoinFailure)> _onJoinFailed;
    const std::function<void()> _onFree;
};

} // namespace solvane::unattended
