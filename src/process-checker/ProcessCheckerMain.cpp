#include "process-checker/ProcessCheckerMain.h"

#include <algorithm>
#include <chrono>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "objbase.h"
#include "process-checker/ProcessCheckerApplication.h"
#include "process-checker/ServiceApplicationController.h"
#include "process-checker/ServicePlace.h"
#include "process-checker/ServiceWrap.h"
#include "system/AgentPrograms.h"
#include "system/Cleanup.h"
#include "system/CredentialStorage.h"
#include "system/ProcessMutex.h"
#include "system/Services.h"
#include "telemetry/LoggingSetup.h"
#include "text/Text.h"

using common::IParams;
using helper::ApplicationType;

namespace solvane::processchecker {
namespace {

constexpr std::chrono::milliseconds schedulerPeriod(1);

// A later one outranks those before it. What the process checker has noted itself counts more than its
// command line.
enum Priority { Mandatory, ApplicationFile, CommandLine, OwnFile };

// Adds the main process's parameters. Returns the names under which only one process checker may run: those
// of the session or the company. A session that begins with a PIN gets its name only later, so its
// installation's name is one, too.
std::vector<std::string> addApplicationFile(common::Params& params, ApplicationType type) {
    switch (type) {
        case ApplicationType::Attended:
            params.addLayer(common::openMainFile(common::sessionFile, IParams::AccessLevel::ReadOnly),
                            ApplicationFile);
            if (!params.hasValue(param::SessionId)) return {params.getValue(param::InstallationId)};
            return {params.getValue(param::InstallationId),
                    common::ProcessMutex::nameOfSession(params.getValue(param::SessionId))};
        case ApplicationType::Unattended:
        case ApplicationType::CustomerAttendedApp:
            params.addLayer(common::openMainFile(common::agentFile, IParams::AccessLevel::ReadOnly),
                            ApplicationFile);
            return {params.getValue(param::CompanyId) + "Veyradesk" +
                    (type == ApplicationType::CustomerAttendedApp ? "CAA" : "")};
        default:
            return {""};
    }
}

// False when another process checker runs under one of the names.
bool becomeTheInstance(std::list<common::ProcessMutex>& held, const std::vector<std::string>& names,
                       common::ProcessMutex::Mode mode) {
    return std::all_of(names.begin(), names.end(), [&](const std::string& name) {
        return held.emplace_back(name, mode).create() != common::ProcessMutex::CreateResult::AlreadyExists;
    });
}

// What a process checker needs for its work.
struct Watch {
    common::ITaskScheduler& scheduler;
    common::Params& params;
    helper::ApplicationBundle& bundle;
    QtCorePlatform& platform;

    // Null when there is nothing to watch.
    std::unique_ptr<ProcessCheckerApplication> startApplication() const {
        auto application = std::make_unique<ProcessCheckerApplication>(scheduler, params, bundle, platform);
        return application->start() ? std::move(application) : nullptr;
    }
};

// False for a Windows service of another company, which an earlier installation has left behind. It is
// removed.
bool isOwnService(const std::wstring& actual, const IParams& params, ApplicationType type) {
    common::Logger logger("ProcesscheckerMain");
    const auto expected = common::serviceutils::getServiceName(type, &params, false);
    if (actual.empty() || actual == expected || !helper::isAgent(type)) return true;
    const auto name = text::toUtf8(actual);
    const auto companyId = params.getValue(param::CompanyId);
    if (actual == common::serviceutils::getServiceName(type, &params, true)) {
        logger.info("Legacy service name used. Actual Service name: %s", name.c_str());
    } else if (!companyId.empty() && name.find(companyId) == std::string::npos) {
        logger.warning("Inactive service found. Actual Service name: %s, service name: %s", name.c_str(),
                       text::toUtf8(expected).c_str());
        common::serviceutils::stopAndDeleteService(actual);
        return false;
    } else {
        logger.warning("Unknown service name used. Actual Service name: %s", name.c_str());
    }
    return true;
}

int runAsService(const Watch& watch, const std::wstring& serviceName, ApplicationType type) {
    std::unique_ptr<ProcessCheckerApplication> application;
    const auto start = [&] {
        const auto actual = common::serviceutils::GetCurrentWindowsServiceName();
        if (!isOwnService(actual, watch.params, type)) return true;
        common::serviceutils::restartAfterErrors(actual);
        watch.params.setValue(param::ServiceName, text::toUtf8(actual));
        takeSession(watch.params);
        application = watch.startApplication();
        if (application) {
            watch.scheduler.run();
            const bool isDone = application->isDone();
            application.reset();
            // Windows starts the service again.
            if (!isDone) return false;
        }
        common::util::removeInstallation(watch.params, helper::isAgent(type));
        return true;
    };
    const auto finish = [&] {
        if (application) application->stopProcesses(true);
    };
    ServiceWrap(serviceName, watch.scheduler.createTaskQueue("ServiceWrap")).run(start, finish);
    return 0;
}

int runInUserMode(const Watch& watch) {
    common::Logger logger("ProcesscheckerMain");
    waitForStarterProcess(static_cast<DWORD>(watch.params.getInt(param::starterpid, 0)), logger);
    const auto application = watch.startApplication();
    return application ? watch.scheduler.run() : 0;
}

int run(const std::vector<std::string>& arguments) {
    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), CommandLine);
    common::enterWorkFolder(params);
    if (params.getBool(param::Service, false) &&
        !common::util::takeSettings(common::util::getCurrentDirectory()))
        return ERROR_DISK_FULL;
    params.addLayer(common::openMandatoryFile(), Mandatory);
    auto type = static_cast<ApplicationType>(params.getInt(param::ApplicationType, 0));
    const auto names = addApplicationFile(params, type);
    std::list<common::ProcessMutex> held;
    const auto mode = params.getBool(param::Service, false) ? common::ProcessMutex::AsService
                                                            : common::ProcessMutex::InUserMode;
    if (!params.getBool(param::regsvc, false) && !becomeTheInstance(held, names, mode))
        return ERROR_ALREADY_EXISTS;
    // An agent's settings decide its kind, which may have been another one when its Windows service was made.
    if (helper::isAgent(type)) type = helper::agentKind(params.getBool(param::Offline, false));
    params.addLayer(std::make_unique<common::JsonFileParams>(L"pc.json", IParams::AccessLevel::ReadWrite),
                    OwnFile);

    const std::shared_ptr<common::ITaskScheduler> scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), schedulerPeriod);
    const auto bundleQueue = scheduler->createTaskQueue("ApplicationBundle");
    helper::ApplicationBundle bundle(params, type, *bundleQueue);
    common::credentialstorage::CredentialStorage credentialStorage;
    QtCorePlatform platform(scheduler.get(), &credentialStorage, arguments.front());
    common::LoggingSetup logging("ProcessChecker", params);
    common::addFileSink(arguments.front(), params.getBool(param::Service, false) ? L"srv" : L"");
    logging.addLoggerProcessSink(platform);

    int exitCode = 0;
    ServiceApplicationController controller(params, type);
    const Watch watch{*scheduler, params, bundle, platform};
    switch (controller.run(exitCode)) {
        case ProcessCheckerMode::RunAsService:
            exitCode = runAsService(watch, controller.serviceName(), type);
            break;
        case ProcessCheckerMode::RunInUserMode:
            exitCode = runInUserMode(watch);
            break;
        case ProcessCheckerMode::Exit:
            break;
    }
    common::Logger::shutdown();
    return exitCode;
}

} // namespace

int processCheckerMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    CoInitialize(nullptr);
    const int exitCode = run(common::util::getCommandLineArguments());
    CoUninitialize();
    return exitCode;
}

} // namespace solvane::processchecker
