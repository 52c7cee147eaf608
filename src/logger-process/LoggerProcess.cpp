#include "logger-process/LoggerProcess.h"

#include <QEventLoop>
#include <QTimer>

#include <chrono>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "logger-process/CloseListener.h"
#include "logger-process/LocalSocketServer.h"
#include "logger-process/OwnLog.h"
#include "logger-process/SessionParams.h"
#include "qt-platform/CoreApplication.h"
#include "qt-platform/LocalConnection.h"
#include "qt-platform/MachineAuthorities.h"
#include "qt-platform/ProxyAuthenticator.h"
#include "system/CrashHandler.h"
#include "system/CredentialStorage.h"
#include "system/ProcessMutex.h"

namespace loggerprocess {
namespace {

namespace fs = std::filesystem;

constexpr auto instanceKey = "53b557a4-2a61-11eb-adc1-0242ac120002";

constexpr int lookMs = 100;
// The updater has 30 s to finish its log, and the server 15 s to answer.
constexpr auto longestLastUpload = std::chrono::seconds(60);

std::unique_ptr<common::ProcessMutex> tryToBecomeTheInstance() {
    auto mutex = std::make_unique<common::ProcessMutex>(
        unsharedName(instanceKey + common::util::getModuleDirectory().filename().string()),
        common::ProcessMutex::InUserMode);
    return mutex->create() == common::ProcessMutex::CreateResult::Created ? std::move(mutex) : nullptr;
}

// Waits while another logger process is finishing its last upload: its main process may have died. Returns
// null when that process stays, or when this one is asked to end meanwhile.
std::unique_ptr<common::ProcessMutex> becomeTheInstance() {
    auto instance = tryToBecomeTheInstance();
    if (instance) return instance;
    QEventLoop loop;
    const CloseListener closeListener(loop, [&loop] { loop.quit(); });
    qInfo("Another instance is running, waiting for its end.");
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        if ((instance = tryToBecomeTheInstance())) loop.quit();
    });
    look.start(lookMs);
    QTimer::singleShot(longestLastUpload, &loop, [&] {
        qWarning("Can't start more than one instance of the application.");
        loop.quit();
    });
    loop.exec();
    return instance;
}

int runLoggerProcess(std::vector<std::string>& arguments) {
    const fs::path ownLog = setupOwnLog("Veyradesk");
    std::vector<char*> values;
    for (auto& argument : arguments) values.push_back(argument.data());
    int count = static_cast<int>(values.size());
    values.push_back(nullptr);
    const auto application = createCoreApplication(count, values.data());

    // Get the instance first: its holder also owns the socket's name.
    const auto instance = becomeTheInstance();
    if (!instance) return 0;
    qDebug("Application started successfully.");
    common::credentialstorage::CredentialStorage credentials;
    const ProxyAuthenticator proxies(&credentials);
    trustMachineAuthorities();

    common::Params params;
    params.addLayer(common::CommandLineParams::create(arguments), CommandLine);
    const auto sessionFile = addSessionParams(params);
    addMandatoryParams(params, sessionFile);
    qInfo("%s", params.maskedDump().c_str());
    setOwnLogLevel(params.getInt(param::LogLevel, defaultOwnLogLevel));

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
