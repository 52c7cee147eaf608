#include "logger-process/SessionParams.h"

#include <QtGlobal>

#include "common/Folders.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "system/ApplicationType.h"
#include "text/Text.h"

namespace loggerprocess {
namespace {

namespace fs = std::filesystem;

fs::path lookFor(const fs::path& path) {
    std::error_code ignored;
    if (!fs::exists(path, ignored)) qInfo("cant find: %s", path.c_str());
    return path;
}

} // namespace

fs::path addSessionParams(common::Params& params) {
    const bool isAttended =
        params.getValue(param::SessionType) == helper::toString(helper::ApplicationType::Attended);
    const fs::path workFolder = params.getValue(param::WorkFolder);
    const auto path = lookFor((workFolder.empty() ? common::util::getModuleDirectory() : workFolder) /
                              (isAttended ? common::sessionFile : common::agentFile));
    params.addLayer(common::openMainFile(path, common::IParams::AccessLevel::ReadOnly), Session, true);
    return path;
}

void addMandatoryParams(common::Params& params, const fs::path& sessionFile) {
    params.addLayer(common::openMandatoryFile(sessionFile.parent_path()), Mandatory);
}

} // namespace loggerprocess
