#pragma once

#include "agent/UpdateController.h"
#include "agent/helpers/UnzipController.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Installs the remote-execution runner in the work folder, in a folder named after its version. A package
// that is damaged, or has another signer than the agent, changes nothing.
//
// Lives on the main thread. Its destructor drops all callbacks.
class RemoteExecutionUpdateController final : public UpdateController {
public:
    RemoteExecutionUpdateController(std::unique_ptr<common::ITaskQueue> queue,
                                    std::unique_ptr<common::IDownloader> downloader,
                                    std::unique_ptr<UnzipController> unzipController);

    void downloadUpdate(const std::string& url, const std::string& version, Completion completion) override;
    // The name of the Windows service is not used.
    void installUpdate(const std::wstring& serviceName, Completion completion) override;
    // The path of the runner, once one is installed.
    std::wstring getFilePath() const override;

private:
    void onDownloaded(const std::string& version, const std::filesystem::path& path);
    void onUnzipped(const std::filesystem::path& folder, bool isUnpacked);

    service::Worker _worker;
    const std::unique_ptr<UnzipController> _unzipController;
};

} // namespace solvane::unattended
