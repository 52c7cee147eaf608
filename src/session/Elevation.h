#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/TechnicianRights.h"
#include "session/Guesses.h"
#include "session/ISessionController.h"
#include "session/ScreenCover.h"
#include "session/Worker.h"
#include "system/ProcessEnd.h"

namespace solvane::service {

// Brings the client into service mode when the technician asks for it. A second launcher has the system ask
// the customer for an administrator's consent, and registers the process checker as a Windows service. This
// process ends then, and the service starts another one that goes on with the session. The technician hears
// of every step.
//
// Lives on the main thread. Signing a user in may need an answer from the network, so it happens on a worker.
class Elevation final : private ISessionControllerClient {
public:
    // All must outlive the object. While `isAgentComing`, the customer is not asked: the next process would
    // know nothing of the agent that this one installs.
    Elevation(ISessionController& session, consent::TechnicianRights& rights, common::IParams& params,
              common::ITaskScheduler& scheduler, std::function<bool()> isAgentComing);
    ~Elevation() override;

    // From the technician's request until it has failed, or this process is replaced.
    bool isUnderWay() const { return _isUnderWay; }

private:
    // All empty for the user of this process.
    struct Credentials {
        Credentials() = default;
        Credentials(const std::string& user, const std::string& password);
        ~Credentials();

        std::wstring domain, user, password;
    };
    // The lines of the log for a customer who declined, and for any other failure.
    struct Outcomes {
        const char* declined;
        const char* failed;
    };
    // Its prompt closes with this object.
    struct Launcher {
        explicit Launcher(HANDLE handle) : process(handle) {}
        ~Launcher() { TerminateProcess(process.get(), 1); }

        const common::ScopedHandle process;
    };
    // A launcher that runs, or the reason why there is none.
    struct Start {
        std::shared_ptr<Launcher> launcher;
        const Outcomes* outcomes = nullptr;
        ServiceStatus failure = ElevationFailed{};
    };

    // ISessionControllerClient
    void onSessionControllerServiceModeRequest(const std::string& user, const std::string& password) override;

    void switchToServiceModeWithUserCredential(const std::shared_ptr<Credentials>& credentials);
    // On the worker.
    Start elevateAsAdminUser(const Credentials& credentials);
    Start elevateAsStandardUser(const Credentials& credentials);
    Start elevateOverNetwork(const Credentials& credentials);
    Start startSecondaryServiceProcess(const Credentials& credentials, const Outcomes& outcomes);

    void onStarted(const Start& start);
    void onLauncherEnded();
    void sendWaitingForUacIfEnabled();

    ISessionController& _session;
    consent::TechnicianRights& _rights;
    common::IParams& _params;
    const std::function<bool()> _isAgentComing;
    common::Logger _logger{"ServiceApp"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    Worker _worker;
    Guesses _guesses{_params, _worker.queue()};
    bool _isUnderWay = false;
    ScreenCover _prompt;
    Start _start;
    common::util::ProcessEnd _launcherEnd;
};

} // namespace solvane::service
