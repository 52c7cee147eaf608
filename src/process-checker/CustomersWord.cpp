// What the customer has decided counts whatever state the main process is in. It is asked what the technician
// can see, and ended when it does not say in time that the customer has been obeyed.

#include <filesystem>
#include <utility>

#include "common/params/JsonFileParams.h"
#include "process-checker/ProcessCheckerApplication.h"

using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace solvane::processchecker {
namespace {

constexpr std::int64_t questionPeriod = 400;
constexpr int mostQuestions = 5;
// One that has been started behind the customer's word finds it written down: there is no hurry.
constexpr int questionsAtStart = 75;

constexpr char sessionFile[] = "params.json";
constexpr char pausedKey[] = "CustomerPausedScreenSharing", declinedKey[] = "RemoteControlDeclined";

} // namespace

void ProcessCheckerApplication::hearCustomer(const IpcMessage& message) {
    if (const auto* const share = std::get_if<ScreenShare>(&message)) {
        if (share->state == ScreenShareState::CustomerPaused) expect(SharingState::Paused, pausedKey);
        if (share->state == ScreenShareState::CustomerResumed) takeBack(pausedKey);
    } else if (const auto* const answer = std::get_if<RemoteControlPermissionResponse>(&message)) {
        // Nobody there is no answer.
        if (answer->timeout) return;
        answer->decline ? expect(SharingState::Paused, declinedKey) : takeBack(declinedKey);
    } else if (const auto* const close = std::get_if<CustomerCloseRequest>(&message)) {
        if (!close->logoff) expect(SharingState::Ended, pausedKey);
    }
}

void ProcessCheckerApplication::takeBack(const char* key) {
    _wordKeys.erase(key);
    if (_wordKeys.empty() && _word == SharingState::Paused) _word = SharingState::Open;
}

void ProcessCheckerApplication::expect(SharingState word, const char* key) {
    if (_word == SharingState::Open) _wordKeys.clear();
    _wordKeys.insert(key);
    // Nothing takes back the end.
    if (_word >= word) return;
    _questionsLeft = mostQuestions;
    _word = word;
    if (std::exchange(_isWordWatched, true)) return;
    repeat([this](int) { return _isWordWatched = watchWord(); }, questionPeriod);
}

bool ProcessCheckerApplication::watchWord() {
    // It shows nothing any more on its way down.
    const auto state = _machine.state();
    const bool isDown = state == State::ApplicationStopping || state == State::ApplicationStopped;
    if (_finalQuit) _word = SharingState::Open;
    if (_word == SharingState::Open || isDown) return _word != SharingState::Open;

    const bool isAsked = _ipcController->sendSync(ApplicationType::Attended,
                                                  persistence::json_serialize(SharingStateRequest{}));
    if (--_questionsLeft > 0) return true;
    if (!isAsked && _bundle.mainComponent().type != ApplicationType::Attended) {
        // An agent lives on without a session.
        _word = SharingState::Open;
        return false;
    }
    _logger.warning("The main process does not obey the customer, kill it.");
    _bundle.killMainComponent();
    _machine.raiseEvent(Event::MainApplicationStopped);
    return true;
}

void ProcessCheckerApplication::handle(const SharingStateResponse& answer) {
    if (answer.state >= _word) {
        _word = SharingState::Open;
    } else if (_word == SharingState::Ended) {
        // The windows may have gone before it came.
        _ipcController->sendSync(ApplicationType::Attended,
                                 persistence::json_serialize(QuitRequest{true, true}));
    }
}

// While no main process runs, which would write the file as it knows it.
void ProcessCheckerApplication::writeWordDown() {
    std::error_code unknown;
    if (_word == SharingState::Open || !std::filesystem::exists(sessionFile, unknown)) return;
    const auto params = common::createParamsJson(common::IParams::AccessLevel::ReadWrite);
    for (const auto& key : _wordKeys) params->setBool(key, true);
    _questionsLeft = questionsAtStart;
}

} // namespace solvane::processchecker
