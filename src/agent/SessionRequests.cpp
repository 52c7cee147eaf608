#include "agent/SessionRequests.h"

#include <utility>

#include "agent/SessionController.h"
#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"

namespace solvane::unattended {

using namespace common::metrics;

SessionRequests::SessionRequests(SessionController& link, common::IParams& params, IApiEndpointCalls& calls,
                                 std::unique_ptr<IAppletController> applets,
                                 std::function<void(JoinFailure)> onJoinFailed, std::function<void()> onFree)
    : _link(link),
      _params(params),
      _calls(calls),
      _applets(std::move(applets)),
      _onJoinFailed(std::move(onJoinFailed)),
      _onFree(std::move(onFree)) {}

void SessionRequests::request(const vdkcommands::DownloadApplet& request) {
    if (_isClosed) return;
    _metrics.report({tags::unattendedSessionRequested, {{"inRcSession", isRunning()}}});
    if (!isBusy() || (request.isForced() && !isRunning()))
        return prepare(beginPreparation(), request.GetParamsUrl);
    _waiting = request.GetParamsUrl;
    if (!request.isForced()) return refuse();
    _metrics.report({tags::unattendedSessionForcedTakeover, {}});
    if (_link.hasDelegate()) _link.delegate()->stopRemoteSession();
}

void SessionRequests::refuse() {
    _metrics.report({tags::unattendedSessionFailed, {{"message", "another session is running"}}});
    _link.sendError(
        "Session start is rejected because, another session is currently running. Error: "
        "RejectedConnectionRequestOtherSessionIsInProgress InstallationId: " +
        _params.getValue(param::InstallationId) +
        " Ongoing sessionId: " + _params.getValue(param::SessionId));
}

void SessionRequests::join(const std::string& pinCode) {
    if (_isClosed) return;
    // The customer has clicked twice.
    if (_state == State::Preparing && _isJoining) return;
    if (isBusy()) {
        _logger.warning("There is a session already, nobody can join another one");
        return _onJoinFailed(JoinFailure::Failed);
    }
    const int preparation = beginPreparation();
    _isJoining = true;
    const bool isAsked = _calls.requestAppletDownloadParam(
        _params.getValue(param::BaseUrl), pinCode, [this, preparation](bool ok, const auto& session) {
            if (ok && session.GetParamsUrl) return prepare(preparation, session.GetParamsUrl);
            giveUp(preparation, "RequestAppletDownloadParam failed.",
                   ok ? JoinFailure::WrongKey : JoinFailure::Failed);
        });
    if (!isAsked) giveUp(preparation, "The service can't be asked for the session.");
}

int SessionRequests::beginPreparation() {
    _state = State::Preparing;
    _isJoining = false;
    return ++_preparation;
}

void SessionRequests::prepare(int preparation, const std::optional<std::string>& paramsUrl) {
    if (preparation != _preparation) return;
    if (!paramsUrl) {
        _logger.error("Downloadparam url is missing");
        ++_preparation;
        return makeRoom();
    }
    _applets->downloadParams(
        *paramsUrl, [this, preparation] { return preparation == _preparation; },
        [this, preparation](bool isSaved) {
            if (!isSaved)
                return giveUp(preparation,
                              "Its parameters can't be fetched, or the computer's disk is full.");
            if (!_link.hasDelegate() || !_link.delegate()->startRemoteSession())
                giveUp(preparation, "The agent does not begin it.");
        });
}

void SessionRequests::giveUp(int preparation, const std::string& reason, JoinFailure why) {
    if (preparation != _preparation) return;
    _logger.error(reason);
    ++_preparation;
    if (_isJoining) {
        _onJoinFailed(why);
    } else {
        _link.sendError("The session can't begin on this computer. " + reason);
    }
    makeRoom();
}

void SessionRequests::onStarted() {
    _state = State::Running;
    ++_preparation;
    _metrics.report({tags::unattendedStateInsession, {{names::version, common::clientVersion}}});
}

void SessionRequests::onEnded() {
    _metrics.report({tags::unattendedStateIdle, {{names::version, common::clientVersion}}});
    makeRoom();
}

void SessionRequests::makeRoom() {
    _state = State::Free;
    // Taken out first, since prepare() may call this function again.
    const auto next = std::exchange(_waiting, std::nullopt);
    if (next) return prepare(beginPreparation(), next);
    _onFree();
}

void SessionRequests::close() {
    _isClosed = true;
    ++_preparation;
    _waiting.reset();
}

} // namespace solvane::unattended
