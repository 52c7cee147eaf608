#include "telemetry/LoggingSetup.h"

#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "telemetry/LocalSocketLogSink.h"

namespace common {

LoggingSetup::LoggingSetup(const std::string& applicationName, IParams& params) : _params(params) {
    const auto level = params.getInt(param::LogLevel, static_cast<std::int32_t>(ILogger::Level::Info));
    params.setValue(param::LogLevel, std::to_string(level), false);
    Logger::init(applicationName, static_cast<ILogger::Level>(level));
}

void LoggingSetup::addLoggerProcessSink(IQtSocketPlugin& platform) {
    const auto name = loggerProcessSocketName();
    Logger("addLoggerProcessSink").info("Local socket name: %s", name.c_str());
    if (!_engine) {
        _engine = std::make_shared<LocalSocketMessageEngine>(
            platform.createLocalSocket(helper::checkFor(helper::ApplicationType::LoggerProcess)), name);
    }
    Logger::addSink(std::make_shared<LocalSocketLogSink>(_engine, _params.getValue(param::SessionId)), true,
                    true);
}

std::string LoggingSetup::loggerProcessSocketName(const std::filesystem::path& installationFolder) {
    const auto folder =
        installationFolder.filename() == "appdata" ? installationFolder.parent_path() : installationFolder;
    return "Veyradesk_" + folder.filename().string();
}

} // namespace common
