#pragma once

#include "agent/UpdateController.h"
#include "agent/helpers/UnzipController.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Fetches the remote-execution runner, and puts it into a folder of the work folder that bears its version. A
// package that is damaged or another signer's changes nothing.
//
// Lives on the main thread. Nobody hears of what is still on its way when it goes.
class RemoteExecutionUpdateController final : public UpdateController {
public:
    RemoteExecutionUpdateController(std::unique_ptr<common::ITaskQueue> queue,
                                    std::unique_ptr<common::IDownloader> downloader,
                                    std::unique_ptr<UnzipController> unzipController);

    void downloadUpdate(const std::string& url, const std::string& version, Completion completion) override;
    // The service has no part in it.
    void installUpdate(const std::wstring& serviceName, Completion completion) override;
    // The runner, once there is one.
    std::wstring getFilePath() const override;

private:
    void onDownloaded(const std::string& version, const std::filesystem::path& path);
    void onUnzipped(const std::filesystem::path& folder, bool isUnpacked);

    service::Worker _worker;
    const std::unique_ptr<UnzipController> _unzipController;
};

} // namespace solvane::unattended
