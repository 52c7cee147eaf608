#pragma once

#include <memory>
#include <optional>
#include <string>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IDownloader.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "session/CustomerQuestion.h"
#include "session/ISessionController.h"
#include "session/Worker.h"

class IQtNetworkPlugin;

namespace solvane::service {

// Brings unattended access to the customer's computer when the technician asks for it and the customer
// agrees: fetches the agent's installer and starts it. Only what the signer of this client has signed is
// started.
//
// Lives on the main thread.
class UnattendedInstaller final : private ISessionControllerClient,
                                  private interprocess::IIpcControllerClient {
public:
    // All must outlive the object.
    UnattendedInstaller(ISessionController& session, consent::TechnicianRights& rights,
                        interprocess::IIpcController& ipcController, common::IParams& params,
                        common::ISafeStore& store, IQtNetworkPlugin& platform,
                        common::ITaskScheduler& scheduler);
    ~UnattendedInstaller() override;

    // The customer's.
    void unattendedPermissionAnswer(const interprocess::ipcmessages::UnattendedPermissionResponse& answer);

private:
    struct Request {
        std::string url;
        // As the installer's command line has them.
        std::wstring arguments;
    };
    // Whether it has started, and what the log says of it.
    struct Result {
        bool isStarted = false;
        std::string text;
    };

    // ISessionControllerClient
    void onSessionControllerUnattendedInstallRequest(const std::string& url,
                                                     const std::string& arguments) override;

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;

    void ask();
    void install(const Request& request);
    void onInstalled(const Result& result);
    // On the worker.
    static Result startInstaller(const std::filesystem::path& path, const std::wstring& arguments);

    ISessionController& _session;
    consent::TechnicianRights& _rights;
    interprocess::IIpcController& _ipcController;
    common::IParams& _params;
    common::Logger _logger{"UnattendedInstaller"};
    // While the customer is being asked.
    std::optional<Request> _request;
    CustomerQuestion _question;
    const std::unique_ptr<common::IDownloader> _downloader;
    Worker _worker;
};

} // namespace solvane::service
