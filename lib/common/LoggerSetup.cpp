#include "common/LoggerSetup.h"

#include "common/Logger.h"

namespace common {

void startLogger(const std::string& application, IParams& params) {
    const auto level = params.getInt("LogLevel", static_cast<std::int32_t>(ILogger::Level::Info));
    params.setValue("LogLevel", std::to_string(level), false);
    Logger::init(application, static_cast<ILogger::Level>(level));
}

} // namespace common
