#include "ui/CustomersWord.h"

#include "ui/UiController.h"

namespace solvane::ui {

using helper::ApplicationType;
using namespace interprocess::ipcmessages;

void CustomersWord::pause(bool isPaused) {
    _isPaused = isPaused;
    const ScreenShare change{isPaused ? ScreenShareState::CustomerPaused : ScreenShareState::CustomerResumed};
    for (const auto listener : {ApplicationType::Attended, ApplicationType::ProcessChecker})
        tell(listener, change);
}

void CustomersWord::endSession() {
    _isOver = true;
    for (const auto listener : {ApplicationType::Attended, ApplicationType::ProcessChecker})
        tell(listener, CustomerCloseRequest{false});
}

void CustomersWord::onConnected(const std::string& name) {
    auto listener = helper::toApplicationType(name);
    if (isSessionService(listener)) listener = ApplicationType::Attended;
    if (listener != ApplicationType::Attended && listener != ApplicationType::ProcessChecker) return;
    if (_isPaused) tell(listener, ScreenShare{ScreenShareState::CustomerPaused});
    if (_isOver) tell(listener, CustomerCloseRequest{false});
}

void CustomersWord::tell(ApplicationType listener, const IpcMessage& message) {
    _ipcController.send(listener, persistence::json_serialize(message));
}

} // namespace solvane::ui
