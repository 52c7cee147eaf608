#include "system/AgentPrograms.h"

#include <stdexcept>

#include "common/AtomicFile.h"
#include "common/Constants.h"
#include "common/OwnFile.h"
#include "common/ScopedHandle.h"
#include "shlobj.h"
#include "system/ApplicationType.h"
#include "system/FileVersion.h"
#include "text/Random.h"
#include "text/Text.h"

namespace common::util {
namespace {

std::filesystem::path trialFile(const std::filesystem::path& folder) {
    return updateFolder(folder) / "trial";
}

void endTrial(const std::filesystem::path& folder) {
    setTrial(folder, Trial::Over);
    std::error_code held;
    std::filesystem::remove_all(replacedPrograms(folder), held);
    // As long as something stays there, so does the word that it is not to come back.
    if (!held) std::filesystem::remove_all(updateFolder(folder), held);
}

} // namespace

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

Trial trialOf(const std::filesystem::path& folder) {
    const auto trial = readOwnFile(trialFile(folder));
    if (!trial.empty()) return static_cast<Trial>(trial.front());
    // The package of an earlier version only leaves what it has replaced.
    std::error_code unknown;
    return std::filesystem::exists(replacedPrograms(folder), unknown) ? Trial::Update : Trial::Over;
}

// A single byte in its place: a file that is renamed or removed may be back after a loss of power.
bool setTrial(const std::filesystem::path& folder, Trial trial) {
    const ScopedHandle file(openOwnFile(trialFile(folder), GENERIC_WRITE));
    DWORD written = 0;
    return file.isValid() && WriteFile(file.get(), &trial, sizeof(trial), &written, nullptr) &&
           FlushFileBuffers(file.get());
}

bool replaceProgram(const std::filesystem::path& fresh, const std::filesystem::path& folder,
                    const std::filesystem::path& former) {
    return takePlace(text::toWide((folder / fresh.filename()).string()), text::toWide(fresh.string()),
                     text::toWide(former.string()).c_str());
}

bool undoUpdate(const std::filesystem::path& folder) {
    const auto trial = trialOf(folder);
    if (trial == Trial::First) return false;
    bool isBack = true;
    std::error_code missing;
    if (trial != Trial::Over) {
        setTrial(folder, Trial::Back);
        for (const auto& program : std::filesystem::directory_iterator(replacedPrograms(folder), missing))
            isBack &= replaceProgram(program, folder, updateFolder(folder) / generateRandomString(8));
    }
    if (isBack) endTrial(folder);
    return isBack;
}

void settleUpdate(const std::filesystem::path& folder) {
    if (trialOf(folder) != Trial::Back) endTrial(folder);
}

std::filesystem::path packageLock(std::filesystem::path folder) {
    return folder += ".package";
}

} // namespace common::util
