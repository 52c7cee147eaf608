#include "common/params/MainFile.h"

#include "common/Folders.h"
#include "common/params/MandatoryParams.h"
#include "common/params/Parameters.h"
#include "text/Text.h"

namespace common {

std::unique_ptr<JsonFileParams> openMainFile(const std::filesystem::path& path,
                                             IParams::AccessLevel accessLevel) {
    auto file = std::make_unique<JsonFileParams>(text::toWide(path.string()), accessLevel);
    const MandatoryParams mandatory(text::toWide((path.parent_path() / "mandatory.json").string()));
    const auto salt = mandatory.getValue(param::Salt);
    if (!salt.empty() && file->getValue(param::Salt) == salt) return file;

    const auto writer = path.filename() == agentFile ? param::Installer : param::Servers;
    file->keepOnly([&](const std::string& key) {
        const auto* const row = param::Parameter::find(key);
        return row && row->isSetBy(writer) && row->accepts(file->getValue(key));
    });
    return file;
}

void enterWorkFolder(const IParams& params) {
    const std::filesystem::path folder = params.getValue(param::WorkFolder);
    std::error_code error;
    std::filesystem::current_path(folder.empty() ? util::getModuleDirectory() : folder, error);
    // It has gone, and a service starts among the system's files.
    if (error) std::filesystem::current_path(util::getModuleDirectory(), error);
}

} // namespace common
