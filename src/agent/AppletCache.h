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

// Downloads the parameters of sessions, and packages of the session client, which it keeps in "downloads"
// beside the program. It tells the tray of each download of a package.
//
// Lives on the main thread. Its destructor drops all callbacks.
class AppletCache {
public:
    // What can't be downloaded is empty.
    using Result = std::function<void(const std::filesystem::path& package, const std::string& params)>;

    // The tray must outlive the object.
    AppletCache(std::unique_ptr<common::IDownloader> downloader, IUserInterfaceController& tray)
        : _downloader(std::move(downloader)), _tray(tray) {}

    // Gets the package, from the cache if it is there, and its parameters. If one of them can't be had, it
    // gets the package at `downloadUrl`, which has both.
    void getApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                   const std::string& paramsUrl, const std::string& version, Result result);
    void cacheApplet(const std::string& binariesUrl, const std::string& version);
    void getParams(const std::string& paramsUrl, Result result);

private:
    using Status = interprocess::ipcmessages::AppletDownloadStatus::Status;

    // Calls `result` with the package and its parameters. Without parameters it downloads the fallback
    // instead.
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
