#pragma once

#include <map>
#include <memory>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "connection/IDownloader.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/QtOwned.h"

class IQtNetworkPlugin;

namespace common {

class Downloader final : public IDownloader {
public:
    // The platform must outlive the downloader.
    static std::unique_ptr<IDownloader> create(std::unique_ptr<ITaskQueue> queue, IQtNetworkPlugin& platform);
    ~Downloader() override;

    void download(const std::string& url, const std::filesystem::path& folder, Downloaded downloaded,
                  std::uint32_t tries) override;
    bool removeFailedDownload() override;
    void get(const std::string& url, Got got) override;

private:
    struct Request {
        std::string url;
        std::filesystem::path folder;
        Downloaded downloaded;
        std::uint32_t tries;
    };

    Downloader(std::unique_ptr<ITaskQueue> queue, IQtNetworkPlugin& platform);

    void start(const Request& request);
    void save(const Request& request, const std::filesystem::path& received, const std::string& disposition);
    void onError(const Request& request, IHttpQuery::Error error);
    // Makes a query and keeps it until it has finished.
    IHttpQuery& makeQuery(const std::string& url, std::function<void(IHttpQuery& query)> succeeded);

    const std::unique_ptr<ITaskQueue> _queue;
    Logger _logger{"Downloader"};
    IQtNetworkPlugin& _platform;
    const std::string _osName;
    std::filesystem::path _failedFolder;
    std::map<std::uint32_t, QtOwned<IHttpQuery>> _queries;
    std::uint32_t _nextQuery = 1;
    // The query of the latest document, or 0.
    std::uint32_t _document = 0;
};

} // namespace common
