#include "application/Application.h"

#include "common/Constants.h"

namespace common {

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
