/*
 * Decides what a new process becomes, and returns the exit code of the part that it hands control
 * to. Some entry points first look at the installation and the command line, because the same
 * programs lie in a session's folder and in an agent's: there a bare click leads to the session
 * instead. The session and the agent then share one way to start, which differs only in the
 * application's class and type.
 */
#include "entry/EntryPoints.h"

#include <memory>
#include <utility>

#include "agent-remover/UnattendedRemover.h"
#include "agent/UnattendedApplication.h"
#include "application/ApplicationHandler.h"
#include "application/PrivateStart.h"
#include "common/CommandLine.h"
#include "logger-process/LoggerProcess.h"
#include "objbase.h"
#include "process-checker/ProcessCheckerMain.h"
#include "session/ServiceApplication.h"
#include "surroundings/Surroundings.h"
#include "system/Installation.h"

namespace {

template <typename Application>
int runMainProcess(helper::ApplicationType type) {
    CoInitialize(nullptr);
    // The handler gets a function that builds the application, not a finished one, so it chooses
    // the moment and the arguments, which are forwarded unchanged.
    common::ApplicationHandler handler(common::util::getCommandLineArguments(), type, [](auto&&... parts) {
        return std::make_unique<Application>(std::forward<decltype(parts)>(parts)...);
    });
    const int result = handler.run();
    CoUninitialize();
    return result;
}

bool isClickedInSession() {
    // The list counts the program itself, so a size of 1 means that nothing was passed; one
    // parameter already makes it 2.
    return !common::Installation::own().isAgent && common::util::getCommandLineArguments().size() == 1;
}

} // namespace

int SV_ServiceWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    // A value means that the start took place elsewhere and is the exit code to return. Without
    // one, this process goes on as the session itself.
    const auto elsewhere = common::startInPrivateFolder(common::util::getCommandLineArguments());
    if (elsewhere) return *elsewhere;
    return runMainProcess<solvane::service::ServiceApplication>(helper::ApplicationType::Attended);
}
int SV_UnattendedWinMain(HINSTANCE instance, HINSTANCE previous, LPSTR commandLine, int show) {
    // A customer who clicks this program in a session's folder wants the session.
    if (isClickedInSession()) return SV_ServiceWinMain(instance, previous, commandLine, show);
    return runMainProcess<solvane::unattended::UnattendedApplication>(helper::ApplicationType::Unattended);
}
int SV_UnattendedRemoverWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    // This program also lies in every download. There it would remove the customer's files.
    if (!common::Installation::own().isAgent) return ERROR_FILE_NOT_FOUND;
    return solvane::unattended::unattendedRemoverMain();
}
int SV_ProcessCheckerWinMain(HINSTANCE instance, HINSTANCE previous, LPSTR commandLine, int show) {
    // The client's own processes start it with parameters. A customer who clicks it wants the session.
    if (isClickedInSession()) return SV_ServiceWinMain(instance, previous, commandLine, show);
    return solvane::processchecker::processCheckerMain(instance, previous, commandLine, show);
}
int SV_LoggerProcessMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    return loggerprocess::loggerProcessMain();
}
int SV_ComponentTestWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    return surroundings::runComponentTest();
}
