#include "logger-process/LoggerProcess.h"

#include <QNetworkProxyFactory>

#include <filesystem>
#include <string>
#include <vector>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Params.h"
#include "logger-process/LocalSocketServer.h"
#include "logger-process/NetworkProxyFactory.h"
#include "logger-process/OwnLog.h"
#include "logger-process/SessionParams.h"
#include "qt-platform/CoreApplication.h"
#include "qt-platform/MachineAuthorities.h"
#include "system/CrashHandler.h"
#include "system/ProcessMutex.h"

namespace loggerprocess {
namespace {

namespace fs = std::filesystem;

constexpr auto instanceKey = "53b557a4-2a61-11eb-adc1-0242ac120002";

void useSystemProxy() {
    QNetworkProxyFactory::setUseSystemConfiguration(true);
    QNetworkProxyFactory::setApplicationProxyFactory(new NetworkProxyFactory);
}

int runLoggerProcess(std::vector<std::string>& arguments) {
    const fs::path ownLog = setupOwnLog("Veyradesk");
    std::vector<char*> values;
    for (auto& argument : arguments) values.push_back(argument.data());
    int count = static_cast<int>(values.size());
    values.push_back(nullptr);
    const auto application = createCoreApplication(count, values.data());

    // Before the socket's name, which belongs to whoever has this.
    common::ProcessMutex instance(instanceKey + common::util::getModuleDirectory().filename().string(), 0);
    if (instance.create() != common::ProcessMutex::CreateResult::Created) {
        qWarning("Can't start more than one instance of the application.");
        return 0;
    }
    qDebug("Application started successfully.");
    useSystemProxy();
    trustMachineAuthorities();

    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), CommandLine);
    const auto sessionFile = addSessionParams(params);
    addMandatoryParams(params);
    qInfo("%s", params.maskedDump().c_str());
    setOwnLogLevel(params.getInt("LogLevel", defaultOwnLogLevel));

    SetupCrashHandler(params, "LoggerProcess",
                      {{sessionFile.filename().string(), sessionFile.string()},
                       {ownLog.filename().string(), ownLog.string()}});

    const LocalSocketServer server(params);
    return QCoreApplication::exec();
}

} // namespace

int loggerProcessMain() {
    auto arguments = common::util::getCommandLineArguments();
    if (arguments.empty()) return -1;
    const int result = runLoggerProcess(arguments);
    common::Logger::shutdown();
    return result;
}

} // namespace loggerprocess
