#include "agent-ui/UnattendedUiMain.h"

#include <cstdlib>

#include "agent-ui/UnattendedUiApplication.h"
#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "common/messages/Languages.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "common/params/WindowsParams.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "deployment/Settings.h"
#include "qt-platform/QtMainLoop.h"
#include "surroundings/Surroundings.h"
#include "system/CrashHandler.h"
#include "system/UsersFolder.h"
#include "telemetry/LoggingSetup.h"
#include "widgets/QtUiPlatform.h"
#include "widgets/WindowApplication.h"
#include "widgets/tray/UnattendedUiProvider.h"

namespace solvane::unattended {
namespace {

constexpr auto schedulerPeriod = std::chrono::milliseconds(10);

// A higher number is asked first.
enum Priority { File, CommandLine };

void addFiles(common::Params& params) {
    common::enterWorkFolder(params);
    params.addLayer(
        std::make_unique<common::WindowsParams>(
            common::util::usersFoldersIn(common::util::getModuleDirectory()).ofService, common::agentFile),
        File);
    std::error_code ignored;
    std::filesystem::current_path(common::util::getAppDataFolder(), ignored);
}

int runApplication(common::Params& params, QtUiPlatform& platform, Uninstaller& uninstaller) {
    const std::shared_ptr<common::ITaskScheduler> scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), schedulerPeriod, std::make_unique<QtMainLoop>());
    UnattendedUiProvider tray({params.getValue(param::CompanyId),
                               environmentOf(params.getValue(param::WebsiteUrl)),
                               params.getBool(param::Offline, false)});
    UnattendedUiApplication application(*scheduler, params, surroundings::reachTray(tray), platform,
                                        uninstaller);
    return application.start() ? scheduler->run() : 1;
}

} // namespace

UnattendedEnvironment environmentOf(std::string_view websiteUrl) {
    const std::pair<std::string_view, UnattendedEnvironment> parts[] = {
        {"dev-", UnattendedEnvironment::Dev},
        {"dev01-", UnattendedEnvironment::Dev},
        {"stage-", UnattendedEnvironment::Stage},
        {deployment::localWebsiteDomain, UnattendedEnvironment::Local},
    };
    for (const auto& [part, environment] : parts) {
        if (!part.empty() && websiteUrl.find(part) != websiteUrl.npos) return environment;
    }
    return UnattendedEnvironment::Prod;
}

int unattendedUiMain() {
    const auto arguments = common::util::getCommandLineArguments();
    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), CommandLine);
    addFiles(params);

    const common::LoggingSetup logging("UnattendedUI", params);
    const auto logFile = common::addFileSink(arguments.front(), {});
    SetupCrashHandler(params, "UnattendedUi", {{logFile.filename().string(), logFile.string()}});
    if (!hasScreen()) {
        common::Logger("UnattendedUi").error("There is no screen for a tray.");
        common::Logger::shutdown();
        return 1;
    }

    Uninstaller uninstaller;
    int result = 0;
    {
        QtUiPlatform platform(arguments.front(), common::getThreadLocaleName());
        result = runApplication(params, platform, uninstaller);
        common::Logger::shutdown();
    }
    // The uninstaller's thread may still wait for the user, and must not outlive its objects.
    if (uninstaller.isUnderWay()) std::_Exit(result);
    return result;
}

} // namespace solvane::unattended
