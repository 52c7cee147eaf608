#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "agent/IUserInterfaceController.h"
#include "common/logging/Logger.h"
#include "connection/IDownloader.h"

namespace solvane::unattended {

// Packages of the session client by their versions, in "downloads" beside the program, and the parameters
// that sessions start from. The tray is told how a package's download goes.
//
// Lives on the main thread; nobody hears of what is still on its way when it goes.
class AppletCache {
public:
    // What could not be had is empty.
    using Result = std::function<void(const std::filesystem::path& package, const std::string& params)>;

    // The tray outlives it.
    AppletCache(std::unique_ptr<common::IDownloader> downloader, IUserInterfaceController& tray)
        : _downloader(std::move(downloader)), _tray(tray) {}

    // The package from the cache, or else from its address, with its parameters. `downloadUrl` has both in
    // one package, for when something is missing.
    void getApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                   const std::string& paramsUrl, const std::string& version, Result result);
    void cacheApplet(const std::string& binariesUrl, const std::string& version);
    void getParams(const std::string& paramsUrl, Result result);

private:
    using Status = interprocess::ipcmessages::AppletDownloadStatus::Status;

    // The package is handed on with its parameters. Without them, the fallback takes the place of both.
    void getParams(const std::string& paramsUrl, const std::filesystem::path& package,
                   const std::string& fallbackUrl, const Result& result);
    void download(const std::string& url, const std::string& version, const Result& result);
    std::filesystem::path find(const std::string& version);
    void tell(Status status) { _tray.send(interprocess::ipcmessages::AppletDownloadStatus{status}); }

    common::Logger _logger{"AppletCache"};
    const std::unique_ptr<common::IDownloader> _downloader;
    IUserInterfaceController& _tray;
};

} // namespace solvane::unattended
