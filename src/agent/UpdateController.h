#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <utility>

#include "agent/IUpdateController.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/logging/TelemetryTags.h"
#include "connection/IDownloader.h"
#include "text/Text.h"

namespace solvane::unattended {

// The path, the version and the state of a package.
class UpdateController : public IUpdateController {
public:
    bool hasDownloadedUpdate() const override { return !_downloadedVersion.empty(); }
    bool isInProgress() const override { return _state != State::Idle && _state != State::Installed; }
    std::wstring getFilePath() const override { return text::toWide(_filePath.string()); }

    void setState(State state) override { _state = state; }
    State getState() const override { return _state; }
    void setVersion(const std::string& version) override { _version = version; }
    std::string getVersion() const override { return _version; }

protected:
    UpdateController(const char* name, std::unique_ptr<common::IDownloader> downloader)
        : _logger(name), _downloader(std::move(downloader)) {}

    void reportMetric(const char* tag, const std::string& version) {
        _metrics.report({tag, {{common::metrics::names::version, version}}});
    }

    common::Logger _logger;
    std::filesystem::path _filePath;
    std::string _downloadedVersion;

private:
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    State _state = State::Idle;
    std::string _version;

protected:
    // Destroyed first: it holds callbacks to this object.
    const std::unique_ptr<common::IDownloader> _downloader;
};

} // namespace solvane::unattended
