#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "common/Folders.h"
#include "common/params/IParams.h"
#include "qt-platform/IQtSocketPlugin.h"
#include "telemetry/LocalSocketMessageEngine.h"

namespace common {

// Sets up the logging of a process and connects it to the logger process. Destroy it before the Qt platform
// stops.
class LoggingSetup {
public:
    // Takes the level from the parameter "LogLevel", or Info without one, and writes the chosen level back
    // there.
    LoggingSetup(const std::string& applicationName, IParams& params);

    void addLoggerProcessSink(IQtSocketPlugin& platform);
    // Null before addLoggerProcessSink.
    LocalSocketMessageEngine* messageEngine() const { return _engine.get(); }

    // The socket name of the installation's logger process. All its processes connect to this name.
    static std::string loggerProcessSocketName(
        const std::filesystem::path& installationFolder = util::getModuleDirectory());

private:
    IParams& _params;
    std::shared_ptr<LocalSocketMessageEngine> _engine;
};

} // namespace common
