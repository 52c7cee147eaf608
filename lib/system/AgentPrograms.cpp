#include "system/AgentPrograms.h"

#include <map>
#include <stdexcept>

#include "common/Files.h"
#include "common/logging/Logger.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/RegistryParams.h"
#include "shlobj.h"
#include "text/Random.h"
#include "text/Text.h"

namespace common::util {
namespace {

namespace fs = std::filesystem;

fs::path placeOfFormer(const fs::path& folder) {
    return updateFolder(folder) / "old";
}

fs::path undoMark(const fs::path& folder) {
    return updateFolder(folder) / "undo";
}

// First the marks: a file that is in use stays, and must not come back later.
void removeUpdate(const fs::path& folder) {
    std::error_code held;
    for (const auto& mark : {undoMark(folder), trialMark(folder)}) fs::remove(mark, held);
    fs::remove_all(updateFolder(folder), held);
}

} // namespace

std::filesystem::path agentsFolder() {
    wchar_t path[MAX_PATH];
    if (FAILED(SHGetFolderPathW(nullptr, CSIDL_PROGRAM_FILES, nullptr, 0, path)))
        throw std::runtime_error("There is no folder for programs");
    return std::filesystem::path(text::toUtf8(path)) / "Veyradesk Remote Support Unattended";
}

std::string agentKey(const std::string& company) {
    return std::string(agentsKey) + '\\' + company;
}

fs::path updateFolder(const fs::path& folder) {
    return folder / "update";
}

fs::path trialMark(const fs::path& folder) {
    return updateFolder(folder) / "on-trial";
}

fs::path settingsFile(const fs::path& folder) {
    return updateFolder(folder) / agentFile;
}

void outrankRegistry(const IParams& settings) {
    RegistryParams registry(agentKey(settings.getValue(param::CompanyId)),
                            std::make_unique<Logger>("RegistryParams"), IParams::AccessLevel::ReadWrite);
    for (const auto& key : settings.keys()) registry.removeValue(key);
}

bool takeSettings(const fs::path& folder) {
    std::error_code ignored;
    if (!fs::exists(trialMark(folder), ignored)) return true;
    const auto received = openMainFile(settingsFile(folder), IParams::AccessLevel::ReadOnly);
    if (received->keys().empty()) return true;
    outrankRegistry(*received);
    // The servers leave out a flag that is not set.
    std::map<std::string, std::string> values{
        {param::InstalledAnew.name, "1"}, {param::NoUpdate.name, "0"}, {param::Offline.name, "0"}};
    for (const auto& key : received->keys()) values[key] = received->getValue(key);
    const auto add = [&](const fs::path& file) {
        if (!fs::exists(file, ignored)) return true;
        // The former parameters come back with the former programs.
        fs::create_hard_link(file, placeOfFormer(folder) / file.filename(), ignored);
        return JsonFileParams(file, IParams::AccessLevel::ReadWrite).setValues(values);
    };
    // The agent reads "mandatory.json" when its main file is lost.
    return add(folder / agentFile) && add(folder / mandatoryFile);
}

bool replaceFiles(const fs::path& fresh, const fs::path& folder) {
    const auto old = placeOfFormer(folder);
    std::error_code error;
    // A program that still runs since an earlier update lies there. It must not come back with this one's
    // former files.
    for (const auto& file : fs::directory_iterator(old, error))
        fs::rename(file, updateFolder(folder) / generateRandomString(8), error);
    fs::create_directory(old, error);
    if (!appendToFile(undoMark(folder), {})) return false;
    for (const auto& file : fs::directory_iterator(fresh, error)) {
        if (file.is_regular_file() &&
            !takePlace(folder / file.path().filename(), file, old / file.path().filename()))
            return false;
    }
    if (!error) fs::rename(undoMark(folder), trialMark(folder), error);
    return !error;
}

bool undoUpdate(const fs::path& folder) {
    std::error_code missing, held;
    fs::rename(trialMark(folder), undoMark(folder), missing);
    const bool isDue = fs::exists(undoMark(folder), missing);
    bool isBack = true;
    if (isDue) {
        for (const auto& file : fs::directory_iterator(placeOfFormer(folder), missing))
            isBack &= takePlace(folder / file.path().filename(), file,
                                updateFolder(folder) / generateRandomString(8));
    }
    if (isBack) removeUpdate(folder);
    return isDue;
}

void settleUpdate(const fs::path& folder) {
    std::error_code missing;
    if (fs::exists(trialMark(folder), missing)) removeUpdate(folder);
}

fs::path removalMark(const fs::path& folder) {
    return folder / "removed";
}

fs::path restartMark(const fs::path& folder) {
    return updateFolder(folder) / "restart";
}

std::filesystem::path packageLock(std::filesystem::path folder) {
    return folder += ".package";
}

} // namespace common::util
