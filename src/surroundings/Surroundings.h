#pragma once

#include <memory>
#include <string>

#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "interprocess/IIpcController.h"
#include "qt-platform/IIpcQtSocketPlugin.h"

class IAppletUiProvider;
class IQDMTerminalInputServer;
class IUnattendedUiProvider;
namespace qdmmedialib {
class IZizovIzovevIdi;
}

// All that a process deals with outside of itself is made here, and nowhere else.
namespace surroundings {

// To the client's other processes, under the name of this one.
std::unique_ptr<interprocess::IIpcController> createLinks(const std::string& name,
                                                          const common::IParams& params,
                                                          common::ITaskScheduler& scheduler,
                                                          IIpcQtSocketPlugin* socketPlugin);
std::unique_ptr<common::IConnectionController> createServersLink(common::ILogger& logger,
                                                                 common::ITaskScheduler& scheduler,
                                                                 QtCorePlatform& platform,
                                                                 helper::ApplicationType type);
// The customer's windows, as the process deals with them.
IAppletUiProvider* reachWindows(IAppletUiProvider* windows);
// And the agent's tray.
IUnattendedUiProvider* reachTray(IUnattendedUiProvider* tray);
// To be released.
qdmmedialib::IZizovIzovevIdi* createMediaLibrary();
std::unique_ptr<IQDMTerminalInputServer> createInputServer();

// What SV_ComponentTestWinMain does.
int runComponentTest();

} // namespace surroundings
