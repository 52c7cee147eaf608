#include "Package.h"

#include <openssl/crypto.h>

#include <cstdio>
#include <exception>
#include <string>

#include "Agent.h"
#include "UpdaterLog.h"
#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/Users.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "windows.h"

namespace {

// Starts this program again with an administrator's rights, for which Windows asks the user.
int runElevated(const std::vector<std::string>& arguments) {
    std::wstring parameters = L"-elevated";
    for (auto it = arguments.begin() + 1; it != arguments.end(); ++it)
        parameters += L' ' + text::quoted(text::toWide(*it));
    common::ScopedHandle process;
    if (!common::util::startElevated(common::util::getModulePath(), parameters, process))
        return static_cast<int>(GetLastError());
    return common::util::waitForProcessExitCodeWithTimeout(process.get(), INFINITE);
}

int obey(const common::IParams& params) {
    try {
        if (params.hasValue(param::settings)) {
            package::install(params.getValue(param::settings), params);
        } else {
            package::update(text::toWide(params.getValue(param::serviceId)), params.getValue(param::wd));
        }
        return 0;
    } catch (const std::exception& failure) {
        common::Logger("Package").error("%s", failure.what());
        std::fprintf(stderr, "%s\n", failure.what());
        return 1;
    }
}

} // namespace

int package::run() {
    // OpenSSL's configuration file can name libraries to load, and a standard user may be able to write it.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    const auto arguments = common::util::getCommandLineArguments();
    const common::CommandLineParams params(arguments);
    const bool isUpdate = params.hasValue(param::serviceId) && params.hasValue(param::wd);
    if (!isUpdate && !params.hasValue(param::settings)) {
        std::fprintf(stderr, "usage: unattended-updater -settings URL, or -serviceId NAME -wd FOLDER\n");
        return 2;
    }
    if (!common::util::isElevated())
        return params.hasValue(param::elevated) ? ERROR_ACCESS_DENIED : runElevated(arguments);

    common::Logger::init("UnattendedUpdater", common::ILogger::Level::Info);
    const auto log = std::make_shared<UpdaterLog>();
    if (isUpdate) common::Logger::addSink(log, true, false);
    const int result = obey(params);
    common::Logger::flush();
    // The agent's logger process sends this file to the servers.
    const std::filesystem::path folder = params.getValue(param::wd);
    if (isUpdate && std::filesystem::exists(folder / common::agentFile)) log->write(folder / "service");
    common::Logger::shutdown();
    return result;
}
