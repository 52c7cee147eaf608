#include "application/Application.h"

#include <utility>

#include "application/AppHandlerExitCode.h"
#include "common/Constants.h"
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

} // namespace common
