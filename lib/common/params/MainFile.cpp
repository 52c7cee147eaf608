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
    // The keys from the first start's command line stand there in lower case, and count where there is no
    // other.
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
    // It has gone, and a service starts among the system's files.
    if (error) std::filesystem::current_path(util::getModuleDirectory(), error);
}

} // namespace common
