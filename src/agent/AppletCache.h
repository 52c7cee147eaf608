#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "common/events/Delegate.h"
#include "common/logging/Logger.h"
#include "connection/IDownloader.h"

namespace solvane::unattended {

class IAppletCacheDelegate {
public:
    enum class DownloadStatus { Started, Finished, Failed };

    virtual ~IAppletCacheDelegate() = default;
    virtual void onDownloadStatus(DownloadStatus status) = 0;
};

// Packages of the session client by their versions, and the parameters that sessions start from.
class IAppletCache : public common::Delegate<IAppletCacheDelegate> {
public:
    // What could not be had is empty.
    using Result = std::function<void(const std::filesystem::path& package, const std::string& params)>;

    // The package from the cache, or else from its address, with its parameters. `downloadUrl` has both in
    // one package, for when something is missing.
    virtual void getApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                           const std::string& paramsUrl, const std::string& version, Result result) = 0;
    virtual void cacheApplet(const std::string& binariesUrl, const std::string& version) = 0;
    virtual void getParams(const std::string& paramsUrl, Result result) = 0;
};

// Keeps the packages in "downloads" beside the program. Lives on the main thread; nobody hears of what is
// still on its way when it goes.
class AppletCache final : public IAppletCache {
public:
    explicit AppletCache(std::unique_ptr<common::IDownloader> downloader);

    void getApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                   const std::string& paramsUrl, const std::string& version, Result result) override;
    void cacheApplet(const std::string& binariesUrl, const std::string& version) override;
    void getParams(const std::string& paramsUrl, Result result) override;

private:
    // The package is handed on with its parameters. Without them, the fallback takes the place of both.
    void getParams(const std::string& paramsUrl, const std::filesystem::path& package,
                   const std::string& fallbackUrl, const Result& result);
    void download(const std::string& url, const std::string& version, const Result& result);
    std::filesystem::path find(const std::string& version);
    void tell(IAppletCacheDelegate::DownloadStatus status) const;

    common::Logger _logger{"AppletCache"};
    const std::unique_ptr<common::IDownloader> _downloader;
};

} // namespace solvane::unattended
