#include "common/params/MainFile.h"

#include <algorithm>

#include "common/Folders.h"
#include "common/params/MemoryParams.h"
#include "common/params/Parameters.h"

namespace common {

std::unique_ptr<JsonFileParams> openMainFile(const std::filesystem::path& path,
                                             IParams::AccessLevel accessLevel) {
    auto file = std::make_unique<JsonFileParams>(path, accessLevel);
    const auto salt = openMandatoryFile(path.parent_path())->getValue(param::Salt);
    if (!salt.empty() && file->getValue(param::Salt) == salt) return file;
    for (const auto& key : file->keys())
        if (param::isClientsOwn(key)) file->forget(key);
    return file;
}

std::unique_ptr<IParams> openMandatoryFile(const std::filesystem::path& folder) {
    const JsonFileParams file(folder / mandatoryFile, IParams::AccessLevel::ReadOnly);
    // Keys from a command line are in lower case. They count only when there is no other such key, so they
    // are set first.
    const auto keys = file.keys();
    auto params = std::make_unique<MemoryParams>();
    std::for_each(keys.rbegin(), keys.rend(),
                  [&](const auto& key) { params->setValue(key, file.getValue(key)); });
    return params;
}

void enterWorkFolder(const IParams& params) {
    const std::filesystem::path folder = params.getValue(param::WorkFolder);
    std::error_code error;
    std::filesystem::current_path(folder.empty() ? util::getModuleDirectory() : folder, error);
    // The work folder is missing. A service starts in the system folder.
    if (error) std::filesystem::current_path(util::getModuleDirectory(), error);
}

} // namespace common
