#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "common/Folders.h"
#include "common/params/IParams.h"
#include "qt-platform/IQtSocketPlugin.h"
#include "telemetry/LocalSocketMessageEngine.h"

namespace common {

// A process's logging, from its start to its end: starts the logger and joins it to the logger process.
// Release it before the Qt platform stops.
class LoggingSetup {
public:
    // At the level of the parameter "LogLevel" (Info when there is none), which then shows the one in force.
    LoggingSetup(const std::string& applicationName, IParams& params);

    void addLoggerProcessSink(IQtSocketPlugin& platform);
    // Null before there is a sink.
    LocalSocketMessageEngine* messageEngine() const { return _engine.get(); }

    // One logger process serves an installation. It listens under this name, the others connect to it.
    static std::string loggerProcessSocketName(
        const std::filesystem::path& installationFolder = util::getModuleDirectory());

private:
    IParams& _params;
    std::shared_ptr<LocalSocketMessageEngine> _engine;
};

} // namespace common
