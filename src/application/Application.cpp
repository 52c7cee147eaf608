#include "application/Application.h"

#include <utility>

#include <boost/assert.hpp>

#include "application/AppHandlerExitCode.h"
#include "common/Constants.h"
#include "surroundings/Surroundings.h"
#include "text/NameOf.h"

namespace common {

const char* toString(AppHandlerExitCode code) {
    static constexpr const char* names[] = {
        "Success",
        "UACDeclined",
        "ElevationDeclined",
        "RestartWithPrivileges",
        "ProcessIsAlreadyRunning",
        "DaemonIsInactive",
        "UnknownErrorOccurred",
    };
    return text::nameOf(code, names, "");
}

Application::Application(Arguments arguments, IParams& params)
    : _arguments(std::move(arguments)), _params(params) {}

void Application::onLocalSocketMessage(const std::string&) {}

void Application::quit() {
    BOOST_ASSERT_MSG(
        false,
        "Base class quit function implementation is called. Overwrite it if you are planning to call it.");
}

void Application::answerQuestionsForVersion(interprocess::IpcMessageHandlers& messages,
                                            interprocess::IIpcController& links) {
    using namespace interprocess::ipcmessages;
    using helper::ApplicationType;
    messages.on<ProcessVersionRequest>(
        ApplicationType::ProcessChecker, [&links](const ProcessVersionRequest&) {
            links.send(ApplicationType::ProcessChecker,
                       persistence::json_serialize(ProcessVersionResponse{clientVersion}));
        });
}

std::unique_ptr<interprocess::IIpcController> Application::createIpcController(
    ITaskScheduler& scheduler, IIpcQtSocketPlugin* socketPlugin, const std::string& name) {
    return surroundings::createLinks(name, _params, scheduler, socketPlugin);
}

} // namespace common
