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

bool isPause(const ScreenShare& click) {
    return click.state == ScreenShareState::CustomerPaused;
}

} // namespace

WordBearer::WordBearer(interprocess::IIpcController& ipcController) : _ipcController(ipcController) {}

void WordBearer::onInReach() {
    tell(ProcessVersionResponse{common::clientVersion});
}

void WordBearer::pause(bool isPaused) {
    ScreenShare click{ScreenShareState::CustomerPaused, {}, ++_click};
    if (isPaused) {
        Noes().add(No::Paused);
    } else {
        click.state = ScreenShareState::CustomerResumed;
        click.technician = _technician;
        if (const auto pause = Noes().last(No::Paused)) click.lastPause = pause->time_since_epoch().count();
    }
    _unheard = click;
    tell(click);
}

void WordBearer::endSession() {
    Noes().add(No::Ended);
    _isOver = true;
    tell(CustomerCloseRequest{false});
}

TechnicianAccess WordBearer::follow(TechnicianAccess access) {
    if (access.click >= _click) _unheard.reset();
    if (_unheard) access.isPaused = isPause(*_unheard);
    _technician = access.technician;
    return access;
}

void WordBearer::onShown(const TechnicianAccess& access) {
    tell(AccessShown{access.number});
}

bool WordBearer::isPaused() const {
    return _unheard ? isPause(*_unheard) : CustomersWord().isSaid(No::Paused);
}

void WordBearer::onConnected(const std::string& name) {
    if (!isSessionService(helper::toApplicationType(name))) return;
    // What was said to others is written down, and may be a former user's.
    if (_unheard) tell(*_unheard);
    if (_isOver) tell(CustomerCloseRequest{false});
}

void WordBearer::tell(const IpcMessage& message) {
    _ipcController.send(ApplicationType::Attended, persistence::json_serialize(message));
}

} // namespace solvane::ui
