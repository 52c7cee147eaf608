#include "system/AgentPrograms.h"

#include <stdexcept>

#include "common/AtomicFile.h"
#include "common/Constants.h"
#include "shlobj.h"
#include "system/ApplicationType.h"
#include "system/FileVersion.h"
#include "text/Random.h"
#include "text/Text.h"

namespace common::util {

std::filesystem::path agentsFolder() {
    wchar_t path[MAX_PATH];
    if (FAILED(SHGetFolderPathW(nullptr, CSIDL_PROGRAM_FILES, nullptr, 0, path)))
        throw std::runtime_error("There is no folder for programs");
    return std::filesystem::path(text::toUtf8(path)) / "Veyradesk Remote Support Unattended";
}

std::vector<std::filesystem::path> findAgents() {
    std::vector<std::filesystem::path> agents;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(agentsFolder(), missing)) {
        // No company has a dot in its name.
        if (entry.path().filename().string().find('.') == std::string::npos) agents.push_back(entry.path());
    }
    return agents;
}

std::string agentKey(const std::string& company) {
    return std::string(agentsKey) + '\\' + company;
}

std::string agentVersion(const std::filesystem::path& folder) {
    const auto program = helper::GetExecutableName(helper::ApplicationType::Unattended);
    return getFileVersion(text::toWide(folder.string()) + L'/' + program);
}

std::string newestVersionHere() {
    std::string newest = clientVersion;
    for (const auto& folder : findAgents()) {
        const auto version = agentVersion(folder);
        if (isOlderVersion(newest, version)) newest = version;
    }
    return newest;
}

std::filesystem::path updateFolder(const std::filesystem::path& folder) {
    return folder / "update";
}

std::filesystem::path replacedPrograms(const std::filesystem::path& folder) {
    return updateFolder(folder) / "old";
}

std::filesystem::path proofOfUpdate(const std::filesystem::path& folder) {
    return updateFolder(folder) / "works";
}

std::filesystem::path firstInstallation(const std::filesystem::path& folder) {
    return updateFolder(folder) / "first";
}

bool replaceProgram(const std::filesystem::path& fresh, const std::filesystem::path& folder,
                    const std::filesystem::path& former) {
    return takePlace(text::toWide((folder / fresh.filename()).string()), text::toWide(fresh.string()),
                     text::toWide(former.string()).c_str());
}

bool undoUpdate(const std::filesystem::path& folder) {
    const auto replaced = replacedPrograms(folder);
    std::error_code error;
    for (const auto& program : std::filesystem::directory_iterator(replaced, error))
        replaceProgram(program, folder, updateFolder(folder) / generateRandomString(8));
    std::filesystem::remove(replaced, error);
    if (!error) settleUpdate(folder);
    return !error;
}

void settleUpdate(const std::filesystem::path& folder) {
    const auto replaced = replacedPrograms(folder);
    std::error_code ignored;
    // Before all that others may hold open: the agent would remove itself at its next start.
    std::filesystem::remove(firstInstallation(folder), ignored);
    // All at once: whoever finds them there puts them back.
    std::filesystem::rename(replaced, updateFolder(folder) / generateRandomString(8), ignored);
    if (!std::filesystem::exists(replaced, ignored))
        std::filesystem::remove_all(updateFolder(folder), ignored);
}

std::filesystem::path packageLock(std::filesystem::path folder) {
    return folder += ".package";
}

} // namespace common::util
