#include "agent/UnattendedUpdateController.h"

#include <utility>

#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "system/SignedProgram.h"
#include "text/Quoting.h"
#include "text/Random.h"
#include "text/Text.h"

namespace solvane::unattended {

namespace tags = common::metrics::tags;

namespace {

std::filesystem::path downloadRoot() {
    return common::util::getModuleDirectory() / "downloads";
}

// Empty when it has started; else why not.
std::string start(const std::filesystem::path& installer, const std::wstring& arguments) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(installer, error)) {
        return "Handling update file failed with the following path: " + installer.string() +
               (error && !installer.empty() ? ", error: " + error.message() : std::string());
    }
    const auto failure = common::util::startSignedProgram(installer, arguments);
    return failure.empty() ? failure : "Handling update file failed, " + failure;
}

} // namespace

UnattendedUpdateController::UnattendedUpdateController(std::unique_ptr<common::ITaskQueue> queue,
                                                       std::unique_ptr<common::IDownloader> downloader)
    : UpdateController("UnattendedUpdateController", std::move(downloader)), _worker(std::move(queue)) {}

std::filesystem::path UnattendedUpdateController::createDownloadFolder() {
    const auto folder = downloadRoot() / common::util::generateRandomString(10);
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (!error) return folder;
    _logger.error("Could not create folder %s, because of the following error: %s.", folder.c_str(),
                  error.message().c_str());
    return {};
}

void UnattendedUpdateController::downloadUpdate(const std::string& url, const std::string& version,
                                                Completion completion) {
    reportMetric(tags::unattendedUpdateDownloadStarting, version);
    // What was fetched before goes with its folder.
    _downloadedVersion.clear();
    _filePath.clear();
    const auto root = downloadRoot();
    _logger.info("Empty download folder: %s", root.c_str());
    std::error_code error;
    if (std::filesystem::remove_all(root, error) == 0 && !error)
        _logger.info("Download folder not exists: %s", root.c_str());
    if (error) _logger.warning("Remove all failed: %s", error.message().c_str());

    _downloader->download(
        url, createDownloadFolder(),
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
    // Each value as one argument, whatever it holds.
    const auto arguments = L" -serviceId " + text::quoted(serviceName) + L" -wd " +
                           text::quoted(text::toWide(common::util::getModuleDirectory().string()));
    _worker.run([path = _filePath, arguments] { return start(path, arguments); },
                [this, completion = std::move(completion)](const std::string& failure) {
                    if (failure.empty()) {
                        _logger.info("Handling update file was successful with the following path: %s",
                                     _filePath.c_str());
                    } else {
                        _logger.error(failure);
                        reportMetric(tags::unattendedUpdateInstallFailed, _downloadedVersion);
                    }
                    _downloadedVersion.clear();
                    _filePath.clear();
                    completion(failure.empty());
                });
}

} // namespace solvane::unattended
