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
#include "interprocess/IpcMessage.h"

namespace solvane::unattended {

class SessionController;

// Decides which technician gets a session with this computer: one at a time. The latest request that was
// refused starts when the present session is over.
class SessionRequests {
public:
    // All arguments but `applets` must outlive the object. `onJoinFailed` tells the customer that their PIN
    // has led to no session. `onFree` is called when a session is over and no request is waiting.
    using JoinFailure = interprocess::ipcmessages::AppletDownloadStatus::Status;

    SessionRequests(SessionController& link, common::IParams& params, IApiEndpointCalls& calls,
                    std::unique_ptr<IAppletController> applets,
                    std::function<void(JoinFailure why)> onJoinFailed, std::function<void()> onFree);

    void request(const vdkcommands::DownloadApplet& request);
    // The customer has typed the PIN of a session.
    void join(const std::string& pinCode);

    void onStarted();
    void onEnded();
    // No session starts any more.
    void close();

    bool isBusy() const { return _state != State::Free; }
    bool isRunning() const { return _state == State::Running; }

private:
    enum class State { Free, Preparing, Running };

    int beginPreparation();
    void prepare(int preparation, const std::optional<std::string>& paramsUrl);
    // Ends a preparation, if it is still the latest, and tells the customer or the servers why.
    void giveUp(int preparation, const std::string& reason, JoinFailure why = JoinFailure::Failed);
    // The session is over, and a waiting request starts.
    void makeRoom();
    void refuse();

    SessionController& _link;
    common::IParams& _params;
    IApiEndpointCalls& _calls;
    common::Logger _logger{"SessionRequests"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    State _state = State::Free;
    bool _isClosed = false;
    // Whether the customer has typed the PIN of the session that is being prepared.
    bool _isJoining = false;
    // The number of the latest preparation. Answers for an earlier one are void.
    int _preparation = 0;
    // The address of the parameters of the session that waits.
    std::optional<std::string> _waiting;
    const std::unique_ptr<IAppletController> _applets;
    const std::function<void(JoinFailure)> _onJoinFailed;
    const std::function<void()> _onFree;
};

} // namespace solvane::unattended
