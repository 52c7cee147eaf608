#include "connection/Downloader.h"

#include <algorithm>
#include <cctype>
#include <system_error>
#include <utility>

#include "common/logging/Masking.h"
#include "qt-platform/IQtNetworkPlugin.h"
#include "system/SystemInformation.h"
#include "text/IgnoreCase.h"
#include "text/Random.h"
#include "text/Text.h"

namespace common {
namespace {

constexpr std::uint32_t mostTries = 5;
constexpr std::int64_t retryDelayMs = 2000;

// The file's name in `attachment; filename="a.zip"; size=7`, without the folder that a server may put before
// it.
std::string fileNameIn(const std::string& disposition) {
    static constexpr std::string_view label = "filename=";
    const auto found = toLowerAscii(disposition).find(label);
    if (found == std::string::npos) return {};

    auto name = disposition.substr(found + label.size());
    if (name.rfind('"', 0) == 0) {
        name = name.substr(1, name.find('"', 1) - 1);
    } else {
        name.resize(std::min(name.find(';'), name.size()));
        name.resize(name.find_last_not_of(' ') + 1);
    }
    // The file system cuts a name at a zero byte: the file would get another ending than the checked one.
    name.erase(std::find_if(name.begin(), name.end(), [](unsigned char c) { return std::iscntrl(c); }),
               name.end());
    name.erase(0, name.find_last_of("/\\:") + 1);
    return name == "." || name == ".." ? std::string() : name;
}

} // namespace

std::unique_ptr<IDownloader> Downloader::create(std::unique_ptr<ITaskQueue> queue,
                                                IQtNetworkPlugin& platform) {
    return std::unique_ptr<IDownloader>(new Downloader(std::move(queue), platform));
}

Downloader::Downloader(std::unique_ptr<ITaskQueue> queue, IQtNetworkPlugin& platform)
    : _queue(std::move(queue)), _platform(platform), _osName(text::toUtf8(SystemInformation().getOsName())) {}

Downloader::~Downloader() {
    _queue->finish([] {}, true);
}

void Downloader::download(const std::string& url, const std::filesystem::path& folder, Downloaded downloaded,
                          std::uint32_t tries) {
    if (folder.empty()) {
        _logger.warning("Could not download file, because path is empty.");
        return downloaded(false, {});
    }
    _logger.info("download started from: %s with UserAgent: %s", maskUrl(url).c_str(), _osName.c_str());
    _queue->push([this, request = Request{url, folder, std::move(downloaded), tries}] { start(request); });
}

bool Downloader::removeFailedDownload() {
    std::error_code error;
    return std::filesystem::remove(_failedFolder, error);
}

void Downloader::get(const std::string& url, Got got) {
    _logger.info("GET from: %s", maskUrl(url).c_str());
    // Only the latest document is wanted. A former query could take minutes and much memory.
    if (const auto former = _queries.find(_document); former != _queries.end()) former->second->abort();
    _document = _nextQuery;
    auto& query = makeQuery(url, [got](IHttpQuery& answer) { got(200, answer.responseText()); });
    query.setErrorHandler([got](IHttpQuery::Error) { got(1, {}); });
    query.execute();
}

void Downloader::start(const Request& request) {
    // The server tells the file's name only with its answer.
    const auto received = request.folder / ("download-" + util::generateRandomString(16));
    auto& query = makeQuery(request.url, [this, request, received](IHttpQuery& answer) {
        save(request, received, answer.responseHeader("Content-Disposition"));
    });
    query.enableRedirects();
    query.setErrorHandler([this, request](IHttpQuery::Error error) { onError(request, error); });
    query.downloadFile(received.string());
}

void Downloader::save(const Request& request, const std::filesystem::path& received,
                      const std::string& disposition) {
    _logger.info("download succeeded from: %s", maskUrl(request.url).c_str());
    std::error_code error, ignored;
    std::filesystem::path path;
    if (const auto name = fileNameIn(disposition); name.empty()) {
        _logger.error("Cannot find filename in request header");
    } else {
        path = request.folder / name;
        std::filesystem::rename(received, path, error);
        if (!error) {
            _logger.info("downloaded file write succeeded: %s", path.c_str());
            return request.downloaded(true, path);
        }
    }
    _logger.error("downloaded file write failed: %s", path.c_str());
    std::filesystem::remove(received, ignored);
    request.downloaded(false, path);
}

void Downloader::onError(const Request& request, IHttpQuery::Error error) {
    const auto url = maskUrl(request.url);
    _logger.error("Download failed from: %s with Error Code: %s", url.c_str(), toString(error));
    // The folder or the disk is at fault. Another try after two seconds would fail too.
    if (error == IHttpQuery::Error::OperationCanceledError) return request.downloaded(false, {});

    if (request.tries < mostTries) {
        _logger.error("Try to download again from: %s, try count: %u", url.c_str(), request.tries);
        _queue->push(
            [this, request] { download(request.url, request.folder, request.downloaded, request.tries + 1); },
            retryDelayMs);
        return;
    }
    _failedFolder = request.folder;
    request.downloaded(false, {});
}

IHttpQuery& Downloader::makeQuery(const std::string& url, std::function<void(IHttpQuery& query)> succeeded) {
    const auto number = _nextQuery++;
    auto& query = *(_queries[number] = _platform.createHttpQuery());
    query.setHeader("User-Agent", "Windows NT 10.0");
    query.setUrl(url);
    query.setFinishedHandler([this, number, succeeded = std::move(succeeded)](bool success) {
        const auto finished = std::move(_queries[number]);
        _queries.erase(number);
        if (success) succeeded(*finished);
    });
    return query;
}

} // namespace common
