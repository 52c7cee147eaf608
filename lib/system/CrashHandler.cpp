#include "system/CrashHandler.h"

#include <string_view>
#include <thread>
#include <vector>

#include "common/AllowedHosts.h"
#include "common/Constants.h"
#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/logging/Masking.h"
#include "common/params/IParams.h"
#include "common/params/Parameters.h"
#include "crashpad.h"
#include "system/SystemInformation.h"
#include "system/UsersFolder.h"
#include "text/Text.h"

namespace {

namespace fs = std::filesystem;

constexpr auto loggerName = "SetupCrashHandler";
constexpr unsigned longestStartMs = 10'000;

common::Logger& logger() {
    static common::Logger logger(loggerName);
    return logger;
}

std::map<std::string, std::string> annotationsFrom(const common::IParams& parameters) {
    struct Annotation {
        const char* key;
        const char* name;
        std::string value;
    };
    const Annotation candidates[] = {
        {"hostname", "HostName", SystemInformation().getHostName()},
        {"sessionid", "SessionId", parameters.getValue(param::SessionId)},
        {"deviceid", "DeviceId", parameters.getValue(param::DeviceId)},
        {"installationid", "InstallationId", parameters.getValue(param::InstallationId)},
    };
    std::map<std::string, std::string> annotations{{"format", "minidump"},
                                                   {"version", common::clientVersion}};
    for (const auto& [key, name, value] : candidates) {
        if (value.empty()) continue;
        annotations.emplace(key, value);
        // With the session's id, another user could enter the session in the customer's place.
        const auto* const shown = key == std::string_view("sessionid") ? common::maskedValue : value.c_str();
        logger().debug("Successfully added %s (%s) to Crash Handler", name, shown);
    }
    return annotations;
}

std::vector<std::string> argumentsFor(const std::map<std::string, std::string>& attachments) {
    std::vector<std::string> arguments;
    for (const auto& [name, path] : attachments)
        arguments.push_back("--attachment=attachment_" + name + "=" + path);
    return arguments;
}

fs::path handlerFor(const std::string& applicationName) {
    // The updater runs from a folder of its own, in the installation that it replaces.
    const auto folder = applicationName == "UnattendedUpdater" ? common::util::getCurrentDirectory()
                                                               : common::util::getModuleDirectory();
    return folder / "VeyradeskCrashHandler.exe";
}

void reportMissingDatabase(const fs::path& folder) {
    std::error_code error;
    logger().warning("Couldn't create crash report database on %s location.", folder.c_str());
    if (!fs::exists(folder, error)) logger().warning("DB Location doesn't exist yet!");
    const auto permissions = fs::status(folder, error).permissions();
    logger().warning("Permissions on folder: %o",
                     error ? 0 : static_cast<unsigned>(permissions & fs::perms::mask));
}

} // namespace

fs::path crashReportsOf(const std::string& applicationName) {
    const bool isOfWindows = applicationName == "UiApplication" || applicationName == "UnattendedUi";
    return (isOfWindows ? common::util::usersFoldersIn(common::util::getModuleDirectory()).ofWindows
                        : common::util::getServiceFolder()) /
           (applicationName + text::toUtf8(common::crashReportDatabaseEnding));
}

void SetupCrashHandler(const common::IParams& parameters, const std::string& applicationName,
                       const std::map<std::string, std::string>& attachments) {
    const auto url = parameters.getValue(param::MonitoringUrl);
    const auto token = parameters.getValue(param::MonitoringToken);
    if (url.empty() || token.empty()) {
        logger().warning("Missing parameter for Crash Handler: ServiceUrl and MonitoringToken");
        return;
    }
    if (!common::isMonitoringAddress(url)) {
        logger().warning("MonitoringUrl is forbidden: no crash report leaves this computer");
        return;
    }
    const auto annotations = annotationsFrom(parameters);
    const auto handler = handlerFor(applicationName);
    std::error_code error;
    if (!fs::exists(handler, error)) {
        logger().warning("Crash Handler executable is not on expected path!");
        return;
    }
    const auto folder = crashReportsOf(applicationName);
    common::util::createPrivateDirectory(folder.parent_path());
    const auto database = crashpad::CrashReportDatabase::Initialize(folder);
    if (!database) {
        reportMissingDatabase(folder);
        return;
    }
    database->GetSettings()->SetUploadsEnabled(true);
    const bool isStarting =
        crashpad::CrashpadClient().StartHandler(handler, folder, folder, url + "/api/dump?token=" + token,
                                                annotations, argumentsFor(attachments), true, true);
    // Only a crash has to wait for the handler.
    std::thread([isStarting] {
        // The process may end meanwhile, and its static objects with it.
        common::Logger ownLogger(loggerName);
        if (isStarting && crashpad::CrashpadClient().WaitForHandlerStart(longestStartMs)) {
            ownLogger.info("Crash Handler started successfully!");
        } else {
            ownLogger.warning("Couldn't start Crash Handler!");
        }
    }).detach();
}
