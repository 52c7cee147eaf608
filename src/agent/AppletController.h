#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "agent/AppletCache.h"
#include "agent/IAppletController.h"
#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Lives on the main thread.
class AppletController final : public IAppletController {
public:
    // The parameters and the tray must outlive the object.
    AppletController(common::IParams& params, std::unique_ptr<common::ITaskQueue> queue,
                     std::unique_ptr<common::IDownloader> downloader, IUserInterfaceController& tray);

    void startApplet(const std::string& downloadUrl, const std::string& binariesUrl,
                     const std::string& paramsUrl, const std::string& version) override;
    void cacheApplet(const std::string& binariesUrl, const std::string& version) override;
    void downloadParams(const std::string& paramsUrl, AreWanted areWanted, Completion completion) override;

private:
    bool saveParams(const std::filesystem::path& folder, const std::string& params);
    void unpack(const std::filesystem::path& package, const std::string& params);

    common::IParams& _params;
    common::Logger _logger{"AppletController"};
    AppletCache _cache;
    // Checks the signature of a package, which takes a while.
    service::Worker _worker;
};

} // namespace solvane::unattended
