#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IDownloader.h"
#include "consent/CustomerQuestion.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "interprocess/messages/AttendedMessages.h"
#include "session/ISessionController.h"
#include "session/Worker.h"
#include "system/ProcessEnd.h"

class IQtNetworkPlugin;

namespace solvane::service {

// Installs the agent when the technician asks for it and the customer agrees. The installer comes from the
// servers, and starts only with the signature of this client's signer.
//
// Lives on the main thread.
class UnattendedInstaller final : private ISessionControllerClient {
public:
    // All must outlive the object. While `isElevating`, the customer is not asked: this process ends soon,
    // and the question with it.
    UnattendedInstaller(ISessionController& session, consent::TechnicianRights& rights,
                        interprocess::IIpcController& ipcController, common::IParams& params,
                        common::ISafeStore& sessionStore, IQtNetworkPlugin& platform,
                        common::ITaskScheduler& scheduler, std::function<bool()> isElevating);
    ~UnattendedInstaller() override;

    // The customer's answer.
    void unattendedPermissionAnswer(const interprocess::ipcmessages::UnattendedPermissionResponse& answer);
    // True from the question until the customer's no or the end of the installer.
    bool isUnderWay() const { return _isUnderWay; }

private:
    struct Request {
        std::string url;
        // For the command line of the installer.
        std::wstring arguments;
    };

    // ISessionControllerClient
    void onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                      const std::string&) override;
    void onSessionControllerUnattendedInstallRequest(const std::string& url,
                                                     const std::string& arguments) override;
    void onSessionControllerNewWindows() override { askCustomer(); }

    void askCustomer();
    bool mayCustomerAllow() const;
    void install(const Request& request);
    void startInstaller(const std::filesystem::path& installer, const std::wstring& arguments);
    void onInstallerEnded();
    void onEnd(const std::string& failure);

    ISessionController& _session;
    consent::TechnicianRights& _rights;
    interprocess::IIpcController& _ipcController;
    common::IParams& _params;
    common::ISafeStore& _sessionStore;
    common::Logger _logger{"UnattendedInstaller"};
    const std::function<bool()> _isElevating;
    bool _isUnderWay = false;
    // The request that the customer is being asked about.
    std::optional<Request> _request;
    consent::CustomerQuestion _question;
    const std::unique_ptr<common::IDownloader> _downloader;
    Worker _worker;
    std::shared_ptr<common::ScopedHandle> _installer;
    common::util::ProcessEnd _installerEnd;
};

} // namespace solvane::service
