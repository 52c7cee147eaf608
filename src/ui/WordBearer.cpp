#include "ui/WordBearer.h"

#include "consent/CustomersWord.h"
#include "ui/UiController.h"

namespace solvane::ui {

using consent::CustomersWord;
using consent::No;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

ScreenShare shareMessage(bool isPaused) {
    if (isPaused) return {ScreenShareState::CustomerPaused};
    return {ScreenShareState::CustomerResumed, CustomersWord().count(No::Paused)};
}

} // namespace

void WordBearer::pause(bool isPaused) {
    if (isPaused) CustomersWord().add(No::Paused);
    _isPaused = isPaused;
    tell(shareMessage(isPaused));
}

void WordBearer::endSession() {
    CustomersWord().add(No::Ended);
    _isOver = true;
    tell(CustomerCloseRequest{false});
}

bool WordBearer::isPaused() const {
    return _isPaused.value_or(CustomersWord().stands(No::Paused));
}

void WordBearer::onConnected(const std::string& name) {
    const auto listener = helper::toApplicationType(name);
    if (!isSessionService(listener) && listener != ApplicationType::ProcessChecker) return;
    if (_isPaused || isPaused()) tell(shareMessage(isPaused()));
    if (_isOver) tell(CustomerCloseRequest{false});
}

void WordBearer::tell(const IpcMessage& message) {
    for (const auto listener : {ApplicationType::Attended, ApplicationType::ProcessChecker})
        _ipcController.send(listener, persistence::json_serialize(message));
}

} // namespace solvane::ui
