#include "agent-remover/UnattendedRemover.h"

#include <chrono>

#include "common/CommandLine.h"
#include "common/Files.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"
#include "system/AgentPrograms.h"
#include "system/ApplicationLauncher.h"
#include "system/Cleanup.h"
#include "system/ServiceRegistration.h"
#include "system/Services.h"
#include "system/Users.h"
#include "telemetry/LoggingSetup.h"
#include "text/Text.h"

using common::IParams;
using helper::ApplicationType;

namespace solvane::unattended {
namespace {

constexpr auto schedulerPeriod = std::chrono::milliseconds(1);

// A higher number is asked first.
enum Priority { FolderName, File, CommandLine };

void addFiles(common::Params& params, const std::string& program) {
    common::enterWorkFolder(params);
    params.addLayer(common::openMainFile(common::agentFile, IParams::AccessLevel::ReadOnly), File);
    // If the file is lost, the folder still has the company's number as its name.
    if (const auto company = common::util::getCompanyOfFolder(); !company.empty())
        params.addLayer(common::CommandLineParams::create({program, "-CompanyId", company}), FolderName);
}

void uninstall(common::Params& params, common::Logger& logger) {
    const bool isFromPackage = params.getBool(param::msiuninstall, false);
    const auto folder = common::util::getModuleDirectory();
    const auto service = common::util::findAgentsService(folder);
    // First the mark: with it, neither a restart of the computer nor an update starts the agent again.
    common::appendToFile(common::util::removalMark(folder), {});
    if (common::serviceutils::isServiceRunning(service)) {
        logger.info("Unattended service is running, sending custom uninstall service message to %s",
                    text::toUtf8(service).c_str());
        using common::serviceutils::CustomControl;
        const auto control =
            isFromPackage ? CustomControl::MsiUninstallYourself : CustomControl::UninstallYourself;
        if (common::serviceutils::ServiceMessageSender(service, control)) return;
    }
    logger.info("Unattended service not running, doing manual cleanup");
    if (!isFromPackage) common::util::removePackage(params);
    common::util::removeInstallation(params, true);
}

} // namespace

int unattendedRemoverMain() {
    const auto arguments = common::util::getCommandLineArguments();
    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), CommandLine);
    // Only an administrator can read the agent's files.
    const bool isElevated = common::util::isElevated();
    if (isElevated) addFiles(params, arguments.front());

    // QtCorePlatform needs one, but its loop never runs.
    const std::shared_ptr<common::ITaskScheduler> scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), schedulerPeriod);
    QtCorePlatform platform(scheduler.get(), nullptr, arguments.front());
    common::LoggingSetup logging("UnattendedRemover", params);
    common::addFileSink(arguments.front(), {});
    logging.addLoggerProcessSink(platform);

    common::Logger logger("UnattendedRemover");
    // Without an administrator's rights, half of the agent would stay.
    if (!isElevated) {
        logger.error("Only an administrator can remove the agent");
        common::Logger::shutdown();
        return ERROR_ACCESS_DENIED;
    }
    logger.info("Uninstall starting");
    uninstall(params, logger);
    common::Logger::shutdown();
    return 0;
}

} // namespace solvane::unattended
