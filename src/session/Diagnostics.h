#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "common/logging/Logger.h"
#include "common/params/ProcessParams.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"
#include "session/ISessionController.h"
#include "session/files/IFileManager.h"

namespace solvane::service {

// Runs the technician's commands: lines of the chat that begin with "/diag ". The answers are lines of the
// chat as well. The customer's windows show neither. A parameter that a command sets is forgotten with the
// process.
class Diagnostics final : private ISessionControllerClient {
public:
    using RemoteControlRouter = std::function<void(const interprocess::ipcmessages::IpcMessage&)>;

    // All must outlive the object.
    Diagnostics(ISessionController& session, consent::TechnicianRights& rights, common::ProcessParams& params,
                interprocess::IIpcController& ipcController, IFileManager& fileManager,
                RemoteControlRouter toRemoteControl);
    ~Diagnostics() override;

private:
    // The command's name comes first.
    using Arguments = std::vector<std::string>;
    using Commands = std::map<std::string, std::function<void(const Arguments&)>>;
    using DiagCommand = interprocess::ipcmessages::DiagCommand;

    // ISessionControllerClient
    void onSessionControllerChatMessage(const std::string& text, bool history) override;

    // At most once a minute, for all processes together.
    bool isCrashDue();
    void addListed();
    void addSimulations();
    void addMedia();
    void help();
    void setLogLevel(const Arguments& arguments);
    void getParam(const Arguments& arguments);
    void setParam(const Arguments& arguments);
    void offerLogs();

    void reply(const std::string& text) { _session.sendChatMessage(text); }
    void send(helper::ApplicationType to, const DiagCommand& command);

    ISessionController& _session;
    consent::TechnicianRights& _rights;
    common::ProcessParams& _params;
    interprocess::IIpcController& _ipcController;
    IFileManager& _fileManager;
    const RemoteControlRouter _toRemoteControl;
    common::Logger _logger{"Diagnostics"};
    // "help" lists only the first. Each of the last makes a process crash, and so takes "Pause" and "End"
    // from the customer for a moment.
    Commands _listed, _unlisted, _crashes;
};

} // namespace solvane::service
