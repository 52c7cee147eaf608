#pragma once

#include "agent/UpdateController.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Downloads the agent's installer and starts it, if it has the agent's signer. The installer then replaces
// the programs of the running agent.
//
// Lives on the main thread. Its destructor drops all callbacks.
class UnattendedUpdateController final : public UpdateController {
public:
    UnattendedUpdateController(std::unique_ptr<common::ITaskQueue> queue,
                               std::unique_ptr<common::IDownloader> downloader);

    // Removes earlier downloads.
    void downloadUpdate(const std::string& url, const std::string& version, Completion completion) override;
    void installUpdate(const std::wstring& serviceName, Completion completion) override;

private:
    service::Worker _worker;
};

} // namespace solvane::unattended
