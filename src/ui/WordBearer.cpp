#include "ui/WordBearer.h"

#include "common/Constants.h"
#include "consent/CustomersWord.h"
#include "ui/UiController.h"

namespace solvane::ui {

using consent::CustomersWord;
using consent::No;
using consent::Noes;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

ScreenShare shareMessage(bool isPaused, std::int64_t click) {
    if (isPaused) return {ScreenShareState::CustomerPaused, {}, click};
    ScreenShare resumed{ScreenShareState::CustomerResumed, {}, click};
    if (const auto pause = Noes().last(No::Paused)) resumed.lastPause = pause->time_since_epoch().count();
    return resumed;
}

} // namespace

WordBearer::WordBearer(interprocess::IIpcController& ipcController) : _ipcController(ipcController) {}

void WordBearer::onInReach() {
    tell(ProcessVersionResponse{common::clientVersion});
}

void WordBearer::pause(bool isPaused) {
    if (isPaused) Noes().add(No::Paused);
    _isPaused = isPaused;
    tell(shareMessage(isPaused, ++_click));
}

void WordBearer::endSession() {
    Noes().add(No::Ended);
    _isOver = true;
    tell(CustomerCloseRequest{false});
}

TechnicianAccess WordBearer::follow(TechnicianAccess access) {
    if (access.click >= _click) _isPaused.reset();
    access.isPaused = _isPaused.value_or(access.isPaused);
    return access;
}

void WordBearer::onShown(const TechnicianAccess& access) {
    tell(AccessShown{access.number});
}

bool WordBearer::isPaused() const {
    return _isPaused.value_or(CustomersWord().isSaid(No::Paused));
}

void WordBearer::onConnected(const std::string& name) {
    if (!isSessionService(helper::toApplicationType(name))) return;
    // What was said to others is written down, and may be a former user's.
    if (_isPaused) tell(shareMessage(*_isPaused, _click));
    if (_isOver) tell(CustomerCloseRequest{false});
}

void WordBearer::tell(const IpcMessage& message) {
    _ipcController.send(ApplicationType::Attended, persistence::json_serialize(message));
}

} // namespace solvane::ui
