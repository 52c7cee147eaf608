#include "Programs.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "system/AgentPrograms.h"
#include "system/ApplicationType.h"
#include "system/SignedArchive.h"
#include "text/Random.h"
#include "text/Text.h"

namespace package {

namespace fs = std::filesystem;

namespace {

// After a loss of power, a file that is not on the disk yet is there and empty.
void bringToDisk(const fs::path& path) {
    const common::ScopedHandle file(CreateFileW(text::toWide(path.string()).c_str(), GENERIC_WRITE,
                                                FILE_SHARE_READ, nullptr, OPEN_EXISTING,
                                                FILE_ATTRIBUTE_NORMAL, nullptr));
    if (!file.isValid() || !FlushFileBuffers(file.get()))
        throw std::runtime_error("This can't be brought to the disk: " + path.string());
}

} // namespace

void unpackPrograms(const fs::path& folder) {
    // Behind what is signed, others can hide an archive of their own.
    auto archive = common::util::openSignedArchive(common::util::getModulePath());
    if (!archive) throw std::runtime_error("This package is not as its signer has made it");
    while (archive->next()) {
        if (archive->isFolder()) continue;
        const auto path = folder / fs::path(archive->name()).filename();
        archive->unpack(path);
        // Before anybody can start it, which would keep it from being opened again.
        bringToDisk(path);
        using fs::perms;
        fs::permissions(path, perms::owner_all | perms::group_read | perms::group_exec | perms::others_read |
                                  perms::others_exec);
    }
}

void replacePrograms(const fs::path& newOnes, const fs::path& folder) {
    using common::util::Trial;
    const auto oldOnes = common::util::replacedPrograms(folder);
    // One that has never answered stays on its first trial.
    if (common::util::trialOf(folder) == Trial::Over) {
        // What others have held there since an earlier update would come back, too. Where it runs, it can't
        // be deleted.
        std::error_code missing;
        for (const auto& file : fs::directory_iterator(oldOnes, missing))
            fs::rename(file, common::util::updateFolder(folder) / common::util::generateRandomString(8));
        if (!common::util::setTrial(folder, Trial::Update))
            throw std::runtime_error("Its trial can't be written down");
    }
    fs::create_directory(oldOnes);
    std::vector<fs::path> names;
    for (const auto& file : fs::directory_iterator(newOnes)) {
        if (file.is_regular_file()) names.push_back(file.path().filename());
    }
    // Last the library and the agent's program, which tell their version: if this is killed before, the
    // update is offered and taken again.
    const auto isAgent = [](const auto& name) {
        using helper::ApplicationType;
        const auto program = text::toWide(name.string());
        return program == helper::GetExecutableName(ApplicationType::Unattended) ||
               program == helper::GetExecutableName(ApplicationType::CustomerAttendedApp);
    };
    const auto rank = [&](const auto& name) { return isAgent(name) ? 2 : name.extension() == ".so" ? 1 : 0; };
    std::sort(names.begin(), names.end(),
              [&](const auto& one, const auto& other) { return rank(one) < rank(other); });
    for (const auto& name : names) {
        if (!common::util::replaceProgram(newOnes / name, folder, oldOnes / name))
            throw std::runtime_error("This program can't be replaced: " + name.string());
    }
}

} // namespace package
