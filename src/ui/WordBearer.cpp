#include "ui/WordBearer.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <utility>

#include "common/Constants.h"
#include "common/Folders.h"
#include "consent/CustomersWord.h"
#include "ui/UiController.h"

namespace solvane::ui {

using consent::CustomersWord;
using consent::No;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

constexpr std::int64_t signOfLifeMs = 1000;
// Who has the windows crash at once, again and again, or begins one session after the other, leaves nobody
// the time to pause. So those that follow brief ones stand there for a moment before they count.
constexpr std::int64_t briefMs = 10'000;
constexpr std::int64_t probationMs = 5000;

ScreenShare shareMessage(bool isPaused) {
    if (isPaused) return {ScreenShareState::CustomerPaused};
    return {ScreenShareState::CustomerResumed, CustomersWord().count(No::Paused)};
}

} // namespace

WordBearer::WordBearer(interprocess::IIpcController& ipcController, common::ITaskQueue& queue)
    : _ipcController(ipcController), _queue(queue) {}

void WordBearer::onShown() {
    std::error_code unknown;
    const auto mark = common::util::getAppDataFolder() / "windows-new";
    const bool wereLastBrief = std::filesystem::exists(mark, unknown);
    std::ofstream{mark};
    const auto after = [this](std::int64_t delayMs, std::function<void()> task) {
        _queue.push(
            [life = std::weak_ptr(_life), task = std::move(task)](bool&, std::uint32_t) {
                if (!life.expired()) task();
            },
            delayMs, common::ITaskQueue::TaskPriority::High);
    };
    after(wereLastBrief ? probationMs : 0, [this] { live(); });
    after(briefMs, [mark] {
        std::error_code ignored;
        std::filesystem::remove(mark, ignored);
    });
}

void WordBearer::live() {
    _doCount = true;
    giveSignOfLife();
    _queue.push(
        [this, life = std::weak_ptr(_life)](bool& runAgain, std::uint32_t) {
            runAgain = !life.expired();
            if (runAgain) giveSignOfLife();
        },
        signOfLifeMs, common::ITaskQueue::TaskPriority::High);
}

void WordBearer::giveSignOfLife() {
    _ipcController.send(ApplicationType::Attended,
                        persistence::json_serialize(ProcessVersionResponse{common::clientVersion}));
}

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
    if (_doCount) giveSignOfLife();
    if (_isPaused || isPaused()) tell(shareMessage(isPaused()));
    if (_isOver) tell(CustomerCloseRequest{false});
}

void WordBearer::tell(const IpcMessage& message) {
    for (const auto listener : {ApplicationType::Attended, ApplicationType::ProcessChecker})
        _ipcController.send(listener, persistence::json_serialize(message));
}

} // namespace solvane::ui
