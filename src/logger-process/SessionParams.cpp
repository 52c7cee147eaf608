#include "logger-process/SessionParams.h"

#include <QtGlobal>

#include "common/Folders.h"
#include "common/params/JsonFileParams.h"
#include "common/params/MandatoryParams.h"
#include "system/ApplicationType.h"
#include "text/Text.h"

namespace loggerprocess {
namespace {

namespace fs = std::filesystem;

template <typename Layer, typename... Arguments>
fs::path addFile(common::Params& params, const char* name, ParamsPriority priority, Arguments... arguments) {
    const fs::path workFolder = params.getValue("WorkFolder");
    const auto path = (workFolder.empty() ? common::util::getModuleDirectory() : workFolder) / name;
    std::error_code ignored;
    if (!fs::exists(path, ignored)) qInfo("cant find: %s", path.c_str());
    params.addLayer(std::make_unique<Layer>(text::toWide(path.string()), arguments...), priority, true);
    return path;
}

} // namespace

fs::path addSessionParams(common::Params& params) {
    const bool isAttended =
        params.getValue("SessionType") == helper::toString(helper::ApplicationType::Attended);
    return addFile<common::JsonFileParams>(params, isAttended ? "params.json" : "unattended.json", Session,
                                           common::IParams::AccessLevel::ReadOnly);
}

void addMandatoryParams(common::Params& params) {
    addFile<common::MandatoryParams>(params, "mandatory.json", Mandatory);
}

} // namespace loggerprocess
