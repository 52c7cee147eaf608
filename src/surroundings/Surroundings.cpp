#include "surroundings/Surroundings.h"

#include <cstdio>

#include "interprocess/CreateIpcController.h"
#include "qdmmedialib.h"
#include "screen/input/IQDMTerminalInputServer.h"

namespace surroundings {

std::unique_ptr<interprocess::IIpcController> createLinks(const std::string& name,
                                                          const common::IParams& params,
                                                          common::ITaskScheduler& scheduler,
                                                          IIpcQtSocketPlugin* socketPlugin) {
    return interprocess::createIpcController(name, params, scheduler, socketPlugin,
                                             helper::ApplicationType::None);
}

std::unique_ptr<common::IConnectionController> createServersLink(common::ILogger& logger,
                                                                 common::ITaskScheduler& scheduler,
                                                                 QtCorePlatform& platform,
                                                                 helper::ApplicationType type) {
    return common::createConnectionController(logger, scheduler, platform, type);
}

IAppletUiProvider& reachWindows(IAppletUiProvider& windows) {
    return windows;
}

IUnattendedUiProvider& reachTray(IUnattendedUiProvider& tray) {
    return tray;
}

qdmmedialib::IZizovIzovevIdi* createMediaLibrary() {
    return qdmmedialib::IZizovIzovevIdi::CreateZizovIzovevIdi({1});
}

std::unique_ptr<IQDMTerminalInputServer> createInputServer() {
    return CreateTerminalInputServer();
}

int runComponentTest() {
    std::fputs("This installation has no tests.\n", stderr);
    return 1;
}

} // namespace surroundings
