// Takes the place of the customer's windows, or of the agent's tray, with somebody in front of it who does
// what a test says.

#include <chrono>
#include <csignal>
#include <memory>
#include <utility>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/FileSink.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Params.h"
#include "common/params/WindowsParams.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "consent/CustomersWord.h"
#include "interprocess/IpcMessage.h"
#include "played-windows/PlayedCustomer.h"
#include "played-windows/PlayedTray.h"
#include "qt-platform/QtCorePlatform.h"
#include "surroundings/Surroundings.h"
#include "system/UsersFolder.h"
#include "telemetry/LoggingSetup.h"
#include "text/Text.h"
#include "ui/UiController.h"
#include "ui/UiMain.h"

using common::IParams;
using common::SessionChangeEvent;
using helper::ApplicationType;

namespace solvane::ui {
namespace {

const char* mainProcessOf(ApplicationType ui) {
    switch (ui) {
        case ApplicationType::UnattendedUi:
            return helper::toString(ApplicationType::Unattended);
        case ApplicationType::CustomerAttendedAppUi:
            return helper::toString(ApplicationType::CustomerAttendedApp);
        default:
            return helper::toString(ApplicationType::Attended);
    }
}

class PlayedWindows final : private interprocess::IIpcControllerClient {
public:
    PlayedWindows(common::ITaskScheduler& scheduler, IParams& params, QtCorePlatform& platform,
                  ApplicationType type)
        : _scheduler(scheduler),
          _taskQueue(scheduler.createTaskQueue("PlayedWindows")),
          _type(type),
          _ipcController(surroundings::createLinks(helper::toString(type), params, scheduler, &platform)) {
        if (type == ApplicationType::AttendedUi) {
            _person = std::make_shared<PlayedCustomer>(*_ipcController, platform, *_taskQueue, params);
        } else {
            const bool isOffline = type == ApplicationType::CustomerAttendedAppUi;
            _person = std::make_shared<PlayedTray>(*_ipcController, platform, *_taskQueue, isOffline);
        }
    }

    ~PlayedWindows() override {
        _endOfSession.disconnect();
        _person.reset();
        _taskQueue->finish([] {}, true);
        _ipcController->removeObserver(this);
        _ipcController->stop();
    }

    bool start() {
        // As the real ones do. Those that a process checker starts while it crashes would stay for ever.
        if (_type == ApplicationType::AttendedUi && consent::CustomersWord().stands(consent::No::Ended))
            return false;
        _endOfSession =
            common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
                if (event.change == SessionChangeEvent::EndSession) quit();
            });
        _ipcController->addObserver(this);
        if (!_ipcController->start()) return false;
        connectToService();
        return true;
    }

    void quit() {
        _logger.info("Quit");
        _scheduler.stop();
    }

private:
    using Clock = std::chrono::steady_clock;

    void connectToService() { _ipcController->connectToService(mainProcessOf(_type)); }

    void onIpcClientConnected(const std::string& name) override {
        _isMainProcessConnected |= isMainProcess(helper::toApplicationType(name));
    }

    // Like the real ones, the windows of a session end without its main process.
    void onIpcClientDisconnected(const std::string& name) override {
        if (_type != ApplicationType::AttendedUi || !isMainProcess(helper::toApplicationType(name))) return;
        if (std::exchange(_isMainProcessConnected, false)) _mainProcessLost = Clock::now();
        if (Clock::now() - _mainProcessLost > solvane::ui::patience) return quit();
        _taskQueue->push([this] { connectToService(); });
    }

    void onIpcClientMessageReceived(const ApplicationType&, const std::string& json) override {
        using namespace interprocess::ipcmessages;
        const auto message = persistence::json_deserialize(json);
        if (!message) return;
        if (std::holds_alternative<QuitRequest>(*message)) quit();
        const auto* const diag = std::get_if<DiagCommand>(&*message);
        if (!diag) return;
        if (const auto* const setting = std::get_if<SetLogLevel>(&diag->command)) {
            common::Logger::setLevel(static_cast<common::ILogger::Level>(setting->level));
        } else if (std::holds_alternative<SimulateCrash>(diag->command)) {
            _logger.info("simulate crash");
            std::raise(SIGSEGV);
        }
    }

    common::Logger _logger{"PlayedWindows"};
    common::ITaskScheduler& _scheduler;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    const ApplicationType _type;
    const std::unique_ptr<interprocess::IIpcController> _ipcController;
    std::shared_ptr<void> _person;
    common::events::IEventBus::Connection _endOfSession;
    Clock::time_point _mainProcessLost = Clock::now();
    bool _isMainProcessConnected = false;
};

// The tray interface runs from two files.
ApplicationType ownType() {
    const auto program = text::toWide(common::util::getModulePath().filename().string());
    for (const auto type : {ApplicationType::UnattendedUi, ApplicationType::CustomerAttendedAppUi}) {
        if (program == helper::GetExecutableName(type)) return type;
    }
    return ApplicationType::AttendedUi;
}

} // namespace
} // namespace solvane::ui

int main() {
    using namespace solvane::ui;

    const auto arguments = common::util::getCommandLineArguments();
    const auto type = ownType();
    std::error_code ignored;
    std::filesystem::current_path(common::util::getModuleDirectory(), ignored);
    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), 2);
    params.addLayer(std::make_unique<common::WindowsParams>(
                        common::util::usersFoldersIn(common::util::getModuleDirectory()).ofService,
                        type == ApplicationType::AttendedUi ? common::sessionFile : common::agentFile),
                    1);

    const std::shared_ptr<common::ITaskScheduler> scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), std::chrono::milliseconds(1));
    QtCorePlatform platform(scheduler.get(), nullptr, arguments.front());
    common::LoggingSetup logging(helper::toString(type), params);
    common::addFileSink(arguments.front(), {});

    PlayedWindows application(*scheduler, params, platform, type);
    const int result = application.start() ? scheduler->run() : 1;
    common::Logger::shutdown();
    return result;
}
