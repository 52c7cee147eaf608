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

// Creates the objects by which a process deals with its surroundings. No other code creates them.
namespace surroundings {

// Links to the client's other processes, under this process's name.
std::unique_ptr<interprocess::IIpcController> createLinks(const std::string& name,
                                                          const common::IParams& params,
                                                          common::ITaskScheduler& scheduler,
                                                          IIpcQtSocketPlugin* socketPlugin);
std::unique_ptr<common::IConnectionController> createServersLink(common::ILogger& logger,
                                                                 common::ITaskScheduler& scheduler,
                                                                 QtCorePlatform& platform,
                                                                 helper::ApplicationType type);
// The customer's windows and the agent's tray icon, as their process reaches them.
IAppletUiProvider& reachWindows(IAppletUiProvider& windows);
IUnattendedUiProvider& reachTray(IUnattendedUiProvider& tray);
// The caller releases it.
qdmmedialib::IZizovIzovevIdi* createMediaLibrary();
std::unique_ptr<IQDMTerminalInputServer> createInputServer();

// Runs the component test.
int runComponentTest();

} // namespace surroundings
