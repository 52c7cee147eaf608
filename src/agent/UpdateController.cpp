#include "agent/UpdateController.h"

#include <utility>

#include "text/Text.h"

namespace solvane::unattended {

UpdateController::UpdateController(const char* name, std::unique_ptr<common::IDownloader> downloader)
    : _logger(name), _downloader(std::move(downloader)) {}

std::wstring UpdateController::getFilePath() const {
    return text::toWide(_filePath.string());
}

void UpdateController::reportMetric(const char* tag, const std::string& version) {
    _metrics.report({tag, {{"version", version}}});
}

} // namespace solvane::unattended
