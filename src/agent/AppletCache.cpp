#include "agent/AppletCache.h"

#include <vector>

#include "agent/helpers/VersionFolder.h"
#include "common/Folders.h"
#include "common/logging/Masking.h"
#include "text/Random.h"

namespace solvane::unattended {

using common::maskUrl;

namespace {

// Empty for a version that can't name a folder.
std::string plainName(const std::string& version) {
    return isFolderName(version) ? version : std::string();
}

// Empty if the folder can't be made.
std::filesystem::path makeFolder(const std::string& version) {
    const auto folder = common::util::getModuleDirectory() / "downloads" /
                        (version.empty() ? common::util::generateRandomString(10) : version);
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return error ? std::filesystem::path() : folder;
}

// Moves a package into the folder of its version, if it has one.
std::filesystem::path keep(const std::filesystem::path& package, const std::string& version) {
    if (version.empty()) return package;
    const auto folder = makeFolder(version);
    std::error_code error;
    std::filesystem::remove_all(folder, error);
    std::filesystem::rename(package.parent_path(), folder, error);
    return error ? package : folder / package.filename();
}

} // namespace

void AppletCache::getApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                            const std::string& paramsUrl, const std::string& version, Result result) {
    const auto name = plainName(version);
    if (binariesUrl.empty() || paramsUrl.empty() || name.empty()) return download(downloadUrl, {}, result);
    if (const auto package = find(name); !package.empty())
        return getParams(paramsUrl, package, downloadUrl, result);
    download(binariesUrl, name, [=](const std::filesystem::path& package, const std::string&) {
        if (!package.empty()) return getParams(paramsUrl, package, downloadUrl, result);
        _logger.warning("unable to download applet from '%s', fallback", maskUrl(binariesUrl).c_str());
        download(downloadUrl, {}, result);
    });
}

void AppletCache::cacheApplet(const std::string& binariesUrl, const std::string& version) {
    const auto name = plainName(version);
    if (binariesUrl.empty() || name.empty())
        return _logger.warning("Cannot download applet to cache, missing param.");
    if (!find(name).empty()) return _logger.info("Applet is in the cache. Version: %s", name.c_str());
    download(binariesUrl, name, [=](const std::filesystem::path& package, const std::string&) {
        if (!package.empty())
            return _logger.info("Applet downloaded to cache successfully. Version: %s", name.c_str());
        _logger.warning("unable to download applet from '%s', version: %s", maskUrl(binariesUrl).c_str(),
                        name.c_str());
    });
}

void AppletCache::getParams(const std::string& paramsUrl, Result result) {
    getParams(paramsUrl, {}, {}, result);
}

void AppletCache::getParams(const std::string& paramsUrl, const std::filesystem::path& package,
                            const std::string& fallbackUrl, const Result& result) {
    constexpr int ok = 200;
    const auto answer = [=](int status, const std::string& params) {
        if ((status == ok && !params.empty()) || fallbackUrl.empty()) {
            _logger.info("params downloaded");
            return result(package, params);
        }
        _logger.info("unable get params, fallback");
        download(fallbackUrl, {}, result);
    };
    _logger.info("get params from: '%s'", maskUrl(paramsUrl).c_str());
    _downloader->get(paramsUrl, answer);
}

void AppletCache::download(const std::string& url, const std::string& version, const Result& result) {
    // A folder of its own, since a program loads libraries that lie beside it.
    const auto folder = makeFolder({});
    _logger.info("download applet from: '%s' to '%s'", maskUrl(url).c_str(), folder.c_str());
    tell(Status::Started);
    _downloader->download(url, folder, [=](bool success, const std::filesystem::path& file) {
        if (success && !file.empty()) {
            const auto path = keep(file, version);
            tell(Status::Finished);
            _logger.info("applet downloaded to: '%s'", path.c_str());
            return result(path, {});
        }
        tell(Status::Failed);
        _logger.error("unable to download applet from: '%s'", maskUrl(url).c_str());
        result({}, {});
    });
}

std::filesystem::path AppletCache::find(const std::string& version) {
    std::error_code error;
    std::vector<std::filesystem::path> files;
    for (const auto& file : std::filesystem::directory_iterator(makeFolder(version), error))
        files.push_back(file.path());
    if (files.size() > 1) _logger.warning("more then one file found");
    return files.size() == 1 ? files.front() : std::filesystem::path();
}

} // namespace solvane::unattended
