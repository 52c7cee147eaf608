#pragma once

#include "agent/UpdateController.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Fetches the agent's own installer and starts it, if the signer of this program has signed it too. The
// installer then replaces the programs under the running service.
//
// Lives on the main thread. Nobody hears of what is still on its way when it goes.
class UnattendedUpdateController final : public UpdateController {
public:
    UnattendedUpdateController(std::unique_ptr<common::ITaskQueue> queue,
                               std::unique_ptr<common::IDownloader> downloader);

    // Whatever was downloaded before goes first.
    void downloadUpdate(const std::string& url, const std::string& version, Completion completion) override;
    void installUpdate(const std::wstring& serviceName, Completion completion) override;

private:
    service::Worker _worker;
};

} // namespace solvane::unattended
