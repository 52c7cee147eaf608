#include "agent/helpers/RemoteExecutionUpdateController.h"

#include <utility>

#include "agent/helpers/VersionFolder.h"
#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "text/Text.h"

namespace solvane::unattended {

namespace fs = std::filesystem;
namespace tags = common::metrics::tags;

namespace {

constexpr char home[] = "remoteexecution";
constexpr char runner[] = "RemoteExecution.Runner.exe";

} // namespace

RemoteExecutionUpdateController::RemoteExecutionUpdateController(
    std::unique_ptr<common::ITaskQueue> queue, std::unique_ptr<common::IDownloader> downloader,
    std::unique_ptr<UnzipController> unzipController)
    : UpdateController("RemoteExecutionUpdateController", std::move(downloader)),
      _worker(std::move(queue)),
      _unzipController(std::move(unzipController)) {}

void RemoteExecutionUpdateController::downloadUpdate(const std::string& url, const std::string& version,
                                                     Completion completion) {
    if (getState() == State::Downloading || getState() == State::Installing) return completion(false);
    setState(State::Downloading);
    _worker.run(
        [this, version] {
            return makeDownloadFolder(common::util::getModuleDirectory() / home, version, _logger);
        },
        [this, url, version, completion = std::move(completion)](const fs::path& folder) {
            if (folder.empty()) {
                _logger.error(
                    "Remote execution could not be downloaded because its destination folder is not valid.");
                setState(State::Idle);
                return completion(false);
            }
            reportMetric(tags::unattendedRemoteExecutionDownloadStarting, version);
            _downloader->download(url, folder,
                                  [this, version, completion](bool success, const fs::path& path) {
                                      onDownloaded(version, success ? path : fs::path());
                                      completion(hasDownloadedUpdate());
                                  });
        });
}

void RemoteExecutionUpdateController::onDownloaded(const std::string& version, const fs::path& path) {
    const bool isThere = !path.empty();
    _downloadedVersion = isThere ? version : std::string();
    _filePath = path;
    setState(isThere ? State::Downloaded : State::Idle);
    reportMetric(isThere ? tags::unattendedRemoteExecutionDownloadSuccessful
                         : tags::unattendedRemoteExecutionDownloadFailed,
                 version);
}

void RemoteExecutionUpdateController::installUpdate(const std::wstring&, Completion completion) {
    if (getState() != State::Downloaded) return completion(false);
    reportMetric(tags::unattendedRemoteExecutionInstallStarting, _downloadedVersion);
    setState(State::Installing);
    const auto folder = fs::absolute(home) / _downloadedVersion;
    _unzipController->unzip(_filePath, folder, runner,
                            [this, folder, completion = std::move(completion)](bool isUnpacked) {
                                onUnzipped(folder, isUnpacked);
                                completion(isUnpacked);
                            });
}

void RemoteExecutionUpdateController::onUnzipped(const fs::path& folder, bool isUnpacked) {
    const auto version = _downloadedVersion;
    if (!isUnpacked) {
        _logger.error("Could not unzip downloaded remote execution package.");
        // The former runner is still installed.
        _filePath.clear();
        _downloadedVersion.clear();
        setState(State::Idle);
        return reportMetric(tags::unattendedRemoteExecutionInstallFailed, version);
    }
    _filePath = folder / runner;
    setVersion(version);
    setState(State::Installed);
    reportMetric(tags::unattendedRemoteExecutionInstallSuccessful, version);
    _worker.run(
        [folder] {
            removeOtherVersions(folder.parent_path(), folder.filename(), runner);
            return true;
        },
        [](bool) {});
}

std::wstring RemoteExecutionUpdateController::getFilePath() const {
    return _filePath.empty() ? text::toWide((fs::absolute(home) / getVersion() / runner).string())
                             : UpdateController::getFilePath();
}

} // namespace solvane::unattended
