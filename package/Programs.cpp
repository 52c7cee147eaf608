#include "Programs.h"

#include <minizip/unzip.h>

#include <algorithm>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string>

#include "common/Folders.h"

namespace package {

namespace fs = std::filesystem;

namespace {

using Archive = std::unique_ptr<void, decltype(&unzClose)>;

[[noreturn]] void fail(const std::string& what, const fs::path& path) {
    throw std::runtime_error(what + ": " + path.string());
}

// Without any folder; empty for an entry that is one.
std::string currentName(unzFile archive) {
    char name[256] = "";
    unz_file_info information;
    if (unzGetCurrentFileInfo(archive, &information, name, sizeof(name) - 1, nullptr, 0, nullptr, 0) !=
        UNZ_OK)
        fail("The package is damaged", common::util::getModulePath());
    return fs::path(name).filename().string();
}

void unpackCurrent(unzFile archive, const fs::path& path) {
    if (unzOpenCurrentFile(archive) != UNZ_OK) fail("This program is damaged", path);
    std::ofstream file(path, std::ios::binary);
    std::string room(1 << 20, '\0');
    int size = 0;
    while ((size = unzReadCurrentFile(archive, room.data(), static_cast<unsigned>(room.size()))) > 0)
        file.write(room.data(), size);
    file.close();
    // Compares the checksum too.
    if (unzCloseCurrentFile(archive) != UNZ_OK || size < 0) fail("This program is damaged", path);
    if (!file) fail("This program could not be written", path);
    using fs::perms;
    fs::permissions(path, perms::owner_all | perms::group_read | perms::group_exec | perms::others_read |
                              perms::others_exec);
}

} // namespace

void unpackPrograms(const fs::path& folder) {
    const auto self = common::util::getModulePath();
    const Archive archive(unzOpen64(self.c_str()), &unzClose);
    if (!archive) fail("There are no programs in this package", self);
    fs::create_directories(folder);
    int step = unzGoToFirstFile(archive.get());
    for (; step == UNZ_OK; step = unzGoToNextFile(archive.get())) {
        if (const auto name = currentName(archive.get()); !name.empty() && name != ".")
            unpackCurrent(archive.get(), folder / name);
    }
    if (step != UNZ_END_OF_LIST_OF_FILE) fail("The package is damaged", self);
}

void replacePrograms(const fs::path& newOnes, const fs::path& folder) {
    const auto oldOnes = newOnes / "old";
    fs::create_directory(oldOnes);
    std::vector<fs::path> names;
    for (const auto& file : fs::directory_iterator(newOnes)) {
        if (file.is_regular_file()) names.push_back(file.path().filename());
    }
    // The library last, which knows its version: if this is killed before, the update is offered again.
    std::partition(names.begin(), names.end(), [](const auto& name) { return name.extension() != ".so"; });
    std::size_t done = 0;
    try {
        for (; done < names.size(); ++done) {
            // Both have the old one for a moment, so that its place is never empty.
            if (fs::exists(folder / names[done]))
                fs::create_hard_link(folder / names[done], oldOnes / names[done]);
            fs::rename(newOnes / names[done], folder / names[done]);
        }
    } catch (const fs::filesystem_error&) {
        std::error_code ignored;
        while (done-- > 0) {
            if (fs::exists(oldOnes / names[done], ignored)) {
                fs::rename(oldOnes / names[done], folder / names[done], ignored);
            } else {
                fs::remove(folder / names[done], ignored);
            }
        }
        throw;
    }
}

} // namespace package
