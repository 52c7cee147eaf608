// The functions of surroundings/Surroundings.h for a client that is being tested: each makes the real object,
// and puts one around it through which the component test hears and acts.

#include "surroundings/Surroundings.h"

#include <mutex>

#include "common/logging/Logger.h"
#include "interprocess/CreateIpcController.h"
#include "system/ClientProcess.h"
#include "test-port/AgentLink.h"
#include "test-port/Checkpoints.h"
#include "test-port/InputServer.h"
#include "test-port/Links.h"
#include "test-port/MediaLibrary.h"
#include "test-port/ServersLink.h"
#include "test-port/Tray.h"
#include "test-port/Windows.h"

namespace surroundings {

std::unique_ptr<interprocess::IIpcController> createLinks(const std::string& name,
                                                          const common::IParams& params,
                                                          common::ITaskScheduler& scheduler,
                                                          IIpcQtSocketPlugin* socketPlugin) {
    // An agent's process makes a second object for its session.
    static std::once_flag added;
    // Both steps count for the whole process, so the second object must not repeat them: another
    // sink would be added to the first. They come before the controller is made, which is given
    // the same guest.
    std::call_once(added, [] {
        helper::admitGuest(helper::ApplicationType::ComponentTest);
        common::Logger::addSink(std::make_shared<testport::Checkpoints>(), true, true);
    });
    return std::make_unique<testport::Links>(
        interprocess::createIpcController(name, params, scheduler, socketPlugin,
                                          helper::ApplicationType::ComponentTest),
        scheduler, name);
}

std::unique_ptr<common::IConnectionController> createServersLink(common::ILogger& logger,
                                                                 common::ITaskScheduler& scheduler,
                                                                 QtCorePlatform& platform,
                                                                 helper::ApplicationType type) {
    // An agent's process gets a link of its own kind, and no connection controller is made for it
    // here.
    if (helper::isAgent(type)) return testport::createAgentLink(scheduler, platform, type);
    return std::make_unique<testport::ServersLink>(
        common::createConnectionController(logger, scheduler, platform, type), scheduler);
}

IAppletUiProvider& reachWindows(IAppletUiProvider& windows) {
    static std::unique_ptr<testport::Windows> reached;
    // The static keeps the object alive for the returned reference, which holds until the next
    // call. The new object registers its handlers before the assignment destroys the old one, so
    // TestPort is not left with handlers that use the old one.
    reached = std::make_unique<testport::Windows>(windows);
    return *reached;
}

IUnattendedUiProvider& reachTray(IUnattendedUiProvider& tray) {
    // The tray itself goes back to the caller, as the test only calls its delegate. The handlers
    // keep a reference to it, so it must outlive them.
    testport::playUserOf(tray);
    return tray;
}

qdmmedialib::IZizovIzovevIdi* createMediaLibrary() {
    // The namespace is needed: without it, the function would call itself.
    return testport::createMediaLibrary();
}

std::unique_ptr<IQDMTerminalInputServer> createInputServer() {
    return testport::createInputServer();
}

} // namespace surroundings
