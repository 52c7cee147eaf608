#include "agent/AppletController.h"

#include <utility>

#include "common/Files.h"
#include "common/ParseJson.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "system/AppletFolder.h"
#include "system/SignedProgram.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::unattended {
namespace {

// The text for "params.json". Empty if the answer holds no parameters, such as the login page of a hotel's
// network. The salt is removed, since the client trusts a file that has it.
std::string sessionFileFrom(const std::string& answer) {
    rapidjson::Document document;
    if (!persistence::parseJson(answer, document) || !document.IsObject() || document.ObjectEmpty())
        return {};
    while (document.EraseMember(param::Salt.name)) {
    }
    return persistence::toJsonText(document) + '\n';
}

} // namespace

AppletController::AppletController(common::IParams& params, std::unique_ptr<common::ITaskQueue> queue,
                                   std::unique_ptr<common::IDownloader> downloader,
                                   IUserInterfaceController& tray)
    : _params(params), _cache(std::move(downloader), tray), _worker(std::move(queue)) {}

// -- Parameters

void AppletController::downloadParams(const std::string& paramsUrl, AreWanted areWanted,
                                      Completion completion) {
    _cache.getParams(paramsUrl, [=](const auto&, const std::string& params) {
        completion(areWanted() && saveParams(std::filesystem::current_path(), params));
    });
}

bool AppletController::saveParams(const std::filesystem::path& folder, const std::string& params) {
    const auto content = sessionFileFrom(params);
    if (content.empty()) {
        _logger.error("There are no session parameters in the reply of %zu bytes", params.size());
        return false;
    }
    const auto path = folder / common::sessionFile;
    _logger.debug("Saving params to: %s", path.c_str());
    const bool isSaved = common::replaceFile(path, content);
    if (!isSaved) _logger.error("unable to save params.json to '%s'", folder.c_str());
    return isSaved;
}

// -- Packages

void AppletController::startApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                                   const std::string& paramsUrl, const std::string& version) {
    _worker.queue().push([=] {
        _cache.getApplet(downloadUrl, binariesUrl, paramsUrl, version,
                         [this](const std::filesystem::path& package, const std::string& params) {
                             if (package.empty()) return _logger.error("unable get applet from cache");
                             unpack(package, params);
                         });
    });
}

void AppletController::cacheApplet(const std::string& binariesUrl, const std::string& version) {
    _worker.queue().push([=] { _cache.cacheApplet(binariesUrl, version); });
}

void AppletController::unpack(const std::filesystem::path& package, const std::string& params) {
    auto arguments = L" -regsvc -Salt " + text::quoted(text::toWide(_params.getValue(param::Salt)));
    if (!params.empty()) {
        const auto destination = common::util::createAppletTempFolder();
        if (destination.empty()) return _logger.error("unable to create destination folder");
        if (!saveParams(destination, params)) return;
        arguments += L" -destination " + text::quoted(text::toWide(destination.string())) + L" -skipParams";
    }
    _worker.run([package, arguments] { return common::util::startSignedProgram(package, arguments); },
                [this, package](const std::string& failure) {
                    if (failure.empty())
                        return _logger.info("Extraction was successful with the following path: %s",
                                            package.c_str());
                    _logger.error("Extraction failed with the following path: %s, %s", package.c_str(),
                                  failure.c_str());
                });
}

} // namespace solvane::unattended
