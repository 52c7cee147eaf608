#include "agent/UnattendedUpdateController.h"

#include <utility>

#include "agent/helpers/VersionFolder.h"
#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "system/SignedProgram.h"
#include "text/Quoting.h"
#include "text/Random.h"
#include "text/Text.h"

namespace solvane::unattended {

namespace tags = common::metrics::tags;

UnattendedUpdateController::UnattendedUpdateController(std::unique_ptr<common::ITaskQueue> queue,
                                                       std::unique_ptr<common::IDownloader> downloader)
    : UpdateController("UnattendedUpdateController", std::move(downloader)), _worker(std::move(queue)) {}

void UnattendedUpdateController::downloadUpdate(const std::string& url, const std::string& version,
                                                Completion completion) {
    reportMetric(tags::unattendedUpdateDownloadStarting, version);
    _downloadedVersion.clear();
    _filePath.clear();
    _downloader->download(
        url,
        makeDownloadFolder(common::util::getModuleDirectory(), common::util::generateRandomString(10),
                           _logger),
        [this, version, completion = std::move(completion)](bool success, const std::filesystem::path& path) {
            const auto end = [this, version, completion](const std::string& fault) {
                if (!fault.empty()) _logger.error("This is no update, " + fault);
                reportMetric(fault.empty() ? tags::unattendedUpdateDownloadSuccess
                                           : tags::unattendedUpdateDownloadFailed,
                             version);
                completion(fault.empty());
            };
            if (!success || path.empty()) return end("it can't be downloaded");
            _worker.run(
                [path] {
                    const auto fault = common::util::faultOf(path);
                    std::error_code ignored;
                    if (!fault.empty()) std::filesystem::remove(path, ignored);
                    return fault;
                },
                [this, version, path, end](const std::string& fault) {
                    if (fault.empty()) {
                        _downloadedVersion = version;
                        _filePath = path;
                    }
                    end(fault);
                });
        });
}

void UnattendedUpdateController::installUpdate(const std::wstring& serviceName, Completion completion) {
    reportMetric(tags::unattendedUpdateInstallStarting, _downloadedVersion);
    const auto arguments = L" -serviceId " + text::quoted(serviceName) + L" -wd " +
                           text::quoted(text::toWide(common::util::getModuleDirectory().string()));
    _worker.run([path = _filePath, arguments] { return common::util::startSignedProgram(path, arguments); },
                [this, completion = std::move(completion)](const std::string& failure) {
                    if (failure.empty()) {
                        _logger.info("Handling update file was successful with the following path: %s",
                                     _filePath.c_str());
                    } else {
                        _logger.error("Handling update file failed with the following path: %s, %s",
                                      _filePath.c_str(), failure.c_str());
                        reportMetric(tags::unattendedUpdateInstallFailed, _downloadedVersion);
                    }
                    _downloadedVersion.clear();
                    _filePath.clear();
                    completion(failure.empty());
                });
}

} // namespace solvane::unattended
