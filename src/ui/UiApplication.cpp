#include "ui/UiApplication.h"

#include <csignal>
#include <filesystem>
#include <utility>

#include <boost/assert.hpp>

#include "common/Folders.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Masking.h"
#include "common/params/Parameters.h"
#include "qt-platform/LocalConnection.h"
#include "surroundings/Surroundings.h"
#include "ui/UiMain.h"

using namespace std::chrono_literals;

namespace solvane::ui {

using consent::No;
using namespace interprocess::ipcmessages;

namespace {

constexpr char productTitle[] = "Veyradesk Remote Support";

bool isMainProcess(const std::string& name) {
    return solvane::ui::isMainProcess(helper::toApplicationType(name));
}

} // namespace

UiApplication::UiApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                             IAppletUiProvider& provider, IQtPlatform& platform)
    : _scheduler(scheduler),
      _params(params),
      _taskQueue(scheduler.createTaskQueue("UiAppTask")),
      _provider(provider),
      _platform(platform) {
    for (const auto service : mainProcesses) heed(service);
    heedEnd(Kind::ProcessChecker);
}

UiApplication::~UiApplication() {
    _sessionChanges.disconnect();
    if (!_isDestroyed) destroy();
}

bool UiApplication::start() {
    const auto installationId = _params.getValue(param::InstallationId);
    std::error_code ignored;
    std::filesystem::current_path(common::util::getAppDataFolder(), ignored);
    _logger.info("ui starting ====================================================================");
    _logger.info("application installation id: '%s'", installationId.c_str());
    if (_instance.emplace(unsharedName("ui"), common::ProcessMutex::InSession).create() ==
        common::ProcessMutex::CreateResult::AlreadyExists) {
        _logger.warning("same process already running");
        return false;
    }

    if (_word.stands(No::Ended)) {
        _logger.info("The customer has ended the session");
        return false;
    }

    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            if (event.change == common::SessionChangeEvent::EndSession) quit();
            if (_clipboard) _clipboard->look();
        });
    _ipcController =
        surroundings::createLinks(helper::toString(Kind::AttendedUi), _params, _scheduler, &_platform);
    _ipcController->addObserver(this);
    _ipcController->start();
    _ipcController->connectToService(helper::toString(Kind::Attended));
    showWindows();
    return true;
}

void UiApplication::showWindows() {
    const auto title = _params.getValue(param::Title, productTitle);
    // Qt adds the product's name to every title.
    _provider.setTitle(title == productTitle ? std::string() : title);
    _provider.setCloseable(this);
    // Without afterThisEvent(): a pause must not wait for work that a technician has caused.
    _provider.setPauseHandler([this](bool isPaused) { pause(isPaused); });
    // The customer may have paused in earlier windows.
    TechnicianAccess known;
    known.isThere = known.isRefused = _word.stands(No::Refused);
    _provider.showAccess(known);

    _clipboard = std::make_unique<Clipboard>(_scheduler.createTaskQueue("clipboard"));
    _clipboard->setDelegate(this);
    _provider.setClipboardHandler([this] {
        if (_clipboard) _clipboard->look();
    });
    _uiController = std::make_unique<UiController>(_provider, *_ipcController, *_taskQueue, _params);
    _uiController->openChat();
}

void UiApplication::pause(bool isPaused) {
    _word.answer(!isPaused);
    tellMainProcess(
        ScreenShare{isPaused ? ScreenShareState::CustomerPaused : ScreenShareState::CustomerResumed});
    if (isPaused) tellProcessChecker(*_ipcController);
}

void UiApplication::afterThisEvent(std::function<void()> work) {
    // Before the chat's lines and files: a technician may send many of them.
    _taskQueue->push(std::move(work), common::ITaskQueue::TaskPriority::High);
}

void UiApplication::onIpcClientConnected(const std::string& name) {
    _logger.info("ipc client connected: '%s'", name.c_str());
    if (isMainProcess(name)) _isMainProcessConnected = true;
}

void UiApplication::onIpcClientDisconnected(const std::string& name) {
    _logger.info("ipc client disconnected: '%s'", name.c_str());
    if (!isMainProcess(name)) return;
    if (std::exchange(_isMainProcessConnected, false).value_or(false)) _mainProcessLost = Clock::now();
    if (Clock::now() - _mainProcessLost <= patience) {
        afterThisEvent([this] { _ipcController->connectToService(helper::toString(Kind::Attended)); });
        return;
    }
    _logger.warning("Waiting for service connection timed out, service probably not running anymore");
    afterThisEvent([this] { quit(); });
}

void UiApplication::onIpcClientMessageReceived(const Kind& from, const std::string& json) {
    _logger.debug("ipc message received: '%s'", common::maskJson(json).c_str());
    _messages.handle(from, json, _logger);
}

void UiApplication::heed(Kind service) {
    _messages.on<EnableClipboardSyncRequest>(service, [this](const auto& request) {
        _logger.debug("Enable Clipboard sync: %s", request.enable ? "true" : "false");
        afterThisEvent([this, enable = request.enable] { _clipboard->enableSync(enable); });
    });
    _messages.on<SetTextClipboardRequest>(service, [this, service](const auto& request) {
        _logger.debug("Set text to clipboard. Force paste event: %s", request.forcePaste ? "true" : "false");
        afterThisEvent([this, service, request] { setText(service, request); });
    });
    _messages.on<DiagCommand>(service, [this](const auto& diagnostics) { obey(diagnostics); });
    _messages.on<TechnicianAccess>(service, [this](const auto& access) { _provider.showAccess(access); });
    _messages.on<DisplayChanged>(service, [this](const auto& change) {
        _logger.debug("Redraw screen sharing indicator border");
        _provider.showMonitors(change);
    });
    heedEnd(service);
}

void UiApplication::heedEnd(Kind from) {
    _messages.on<QuitRequest>(from, [this](const auto&) {
        if (_clipboard) _clipboard->enableSync(false);
        quit();
    });
}

// If the text is not on the clipboard, nothing may be pasted: the technician would see the customer's text.
void UiApplication::setText(const Kind& from, const SetTextClipboardRequest& request) {
    const bool isSet = _clipboard->setText(request.text);
    _ipcController->send(from,
                         persistence::json_serialize(SetTextClipboardResponse{isSet && request.forcePaste}));
}

void UiApplication::obey(const DiagCommand& diagnostics) const {
    if (const auto* const setting = std::get_if<SetLogLevel>(&diagnostics.command)) {
        common::Logger::setLevel(static_cast<common::ILogger::Level>(setting->level));
    } else if (std::holds_alternative<SimulateCrash>(diagnostics.command)) {
        std::raise(SIGSEGV);
    }
}

void UiApplication::onClipboardTextChanged(const std::string& text, std::int64_t copiedAfter) {
    tellMainProcess(ClipboardChanged{text, copiedAfter});
}

void UiApplication::close(UiCloseType type) {
    if (_isDestroyed) return;
    if (type == UiCloseType::EndSession) {
        return _provider.showEndSessionConfirmationDialog([this](bool isConfirmed) {
            if (isConfirmed && !_isDestroyed) endSession();
        });
    }
    _provider.getChatWindow()->getMessageContainer()->hideNotificationIcon();
    afterThisEvent([this] { quit(); });
}

void UiApplication::endSession() {
    _provider.getChatWindow()->getMessageContainer()->hideNotificationIcon();
    _word.add(No::Ended);
    tellMainProcess(CustomerCloseRequest{false});
    tellProcessChecker(*_ipcController);
    // A main process ends its windows itself, and reads at its start that the session is over.
    if (_isMainProcessConnected == false) afterThisEvent([this] { quit(); });
}

void UiApplication::tellMainProcess(const IpcMessage& message) {
    _ipcController->send(Kind::Attended, persistence::json_serialize(message));
}

void UiApplication::quit() {
    if (std::exchange(_isQuitRequested, true)) return;
    _logger.info("quit requested...");
    _taskQueue->finish([this] { destroy(); }, false);
}

void UiApplication::destroy() {
    if (std::exchange(_isDestroyed, true)) {
        BOOST_ASSERT_MSG(false, "UiApplication already destroyed!");
        return;
    }
    _clipboard.reset();
    if (_ipcController) {
        _ipcController->removeObserver(this);
        _ipcController->stop();
    }
    _logger.info("ui over and out");
    common::Logger::flush();
    _scheduler.stop();
}

} // namespace solvane::ui
