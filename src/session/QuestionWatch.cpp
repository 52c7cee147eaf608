#include "session/QuestionWatch.h"

#include "system/ApplicationLauncher.h"

namespace solvane::service {

using helper::ApplicationType;

namespace {

constexpr std::int64_t lookPeriodMs = 1000;

bool isUi(const std::string& name) {
    return helper::toApplicationType(name) == ApplicationType::AttendedUi;
}

} // namespace

QuestionWatch::QuestionWatch(interprocess::IIpcController& ipcController, ISessionController& session,
                             common::ITaskScheduler& scheduler)
    : _ipcController(ipcController), _session(session), _worker(scheduler.createTaskQueue("QuestionWatch")) {
    _ipcController.addObserver(this);
    setOpen(true);
    look();
}

QuestionWatch::~QuestionWatch() {
    _ipcController.removeObserver(this);
}

// They speak at once, and what was known holds until then.
void QuestionWatch::onIpcClientConnected(const std::string& name) {
    if (isUi(name)) _areLinked = true;
}

void QuestionWatch::onIpcClientDisconnected(const std::string& name) {
    if (!isUi(name)) return;
    _areLinked = false;
    look();
}

// Windows that have no link may still be on the screen.
void QuestionWatch::look() {
    _worker.run([] { return helper::findApplication(ApplicationType::AttendedUi) != common::wts::noProcess; },
                [this](bool areThere) { onSeen(areThere); });
}

void QuestionWatch::onSeen(bool areThere) {
    if (_areLinked) return;
    setOpen(areThere);
    if (!areThere) return;
    _worker.queue().push(
        [this](bool&, std::uint32_t) {
            if (!_areLinked) look();
        },
        lookPeriodMs);
}

void QuestionWatch::setOpen(bool areOpen) {
    if (areOpen) {
        _session.pauseRemoteControl(ISessionController::Question::OnScreen);
    } else {
        _session.resumeRemoteControl(ISessionController::Question::OnScreen);
    }
}

} // namespace solvane::service
