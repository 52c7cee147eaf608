#include "ui/UiMain.h"

#include <optional>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/logging/FileSink.h"
#include "common/messages/Languages.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "common/params/WindowsParams.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtMainLoop.h"
#include "surroundings/Surroundings.h"
#include "system/CrashHandler.h"
#include "system/UsersFolder.h"
#include "telemetry/LoggingSetup.h"
#include "text/Text.h"
#include "ui/UiApplication.h"
#include "widgets/AppletUiProvider.h"
#include "widgets/QtUiPlatform.h"
#include "widgets/WindowApplication.h"
#include "widgets/theme/UiTheme.h"

using common::IParams;

namespace solvane::ui {
namespace {

constexpr auto schedulerPeriod = std::chrono::milliseconds(1);

// A higher number is asked first.
enum Priority { File, CommandLine };

// Has Windows show web pages in this program as a recent browser would.
void chooseBrowserVersion() {
    constexpr wchar_t path[] =
        L"Software\\Microsoft\\Internet Explorer\\Main\\FeatureControl\\FEATURE_BROWSER_EMULATION";
    constexpr DWORD version = 11001;
    common::util::RegKey key;
    if (RegCreateKeyExW(HKEY_CURRENT_USER, path, 0, nullptr, REG_OPTION_VOLATILE, KEY_WRITE, nullptr,
                        key.receive(), nullptr) != ERROR_SUCCESS) {
        return;
    }
    const auto program = text::toWide(common::util::getModulePath().filename().string());
    RegSetValueExW(key.get(), program.c_str(), 0, REG_DWORD, reinterpret_cast<const BYTE*>(&version),
                   sizeof(version));
}

// Loads the theme that the servers have sent, or a built-in one.
bool loadUiTheme(const IParams& params) {
    const auto theme = params.getValue(param::UiTheme);
    if (theme.empty()) return UiTheme::loadBuiltInTheme(params.getBool(param::UseDarkTheme, false));
    rapidjson::Document document;
    return !persistence::readJson(theme, document) && UiTheme::loadTheme(document);
}

int runApplication(common::Params& params, QtUiPlatform& platform) {
    const std::shared_ptr<common::ITaskScheduler> scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), schedulerPeriod, std::make_unique<QtMainLoop>());
    AppletUiOptions options;
    options.chatEnabled = params.getBool(param::ChatEnabled, false);
    options.chatMessageSendingDisabled = params.getBool(param::ChatMessageSendingDisabled, false);
    options.applicationType = static_cast<helper::ApplicationType>(params.getInt(param::ApplicationType, 0));

    // The windows are destroyed before the application, because it hears their clicks.
    std::optional<UiApplication> application;
    AppletUiProvider windows(options);
    application.emplace(*scheduler, params, surroundings::reachWindows(windows), platform);
    return application->start() ? scheduler->run() : 1;
}

} // namespace

int uiMain() {
    const auto arguments = common::util::getCommandLineArguments();
    chooseBrowserVersion();
    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), CommandLine);
    common::enterWorkFolder(params);
    params.addLayer(
        std::make_unique<common::WindowsParams>(
            common::util::usersFoldersIn(common::util::getModuleDirectory()).ofService, common::sessionFile),
        File);

    auto logging = std::make_unique<common::LoggingSetup>("UI", params);
    const auto logFile = common::addFileSink(arguments.front(), {});
    SetupCrashHandler(params, "UiApplication", {{logFile.filename().string(), logFile.string()}});
    if (!loadUiTheme(params)) {
        common::Logger("UiTheme").debug("Did not load UI theme from params");
    }
    if (!hasScreen()) {
        common::Logger("UiApplication").error("There is no screen to show windows on.");
        common::Logger::shutdown();
        return 1;
    }

    QtUiPlatform platform(arguments.front(), common::getThreadLocaleName());
    logging->addLoggerProcessSink(platform);
    const int result = runApplication(params, platform);
    common::Logger::shutdown();
    // The logging has a socket of the platform's.
    logging.reset();
    return result;
}

} // namespace solvane::ui
