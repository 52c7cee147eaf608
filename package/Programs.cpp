#include "Programs.h"

#include <stdexcept>

#include "common/Folders.h"
#include "system/SignedArchive.h"
#include "system/SignedProgram.h"

namespace package {

namespace fs = std::filesystem;

void unpackPrograms(const fs::path& folder) {
    // Only the signed part of the file counts: another archive could be appended without breaking the
    // signature.
    auto archive = common::util::openSignedArchive(common::util::getModulePath());
    if (!archive) throw std::runtime_error("This package is not as its signer has made it");
    while (archive->next()) {
        if (archive->isFolder()) continue;
        const auto path = folder / fs::path(archive->name()).filename();
        archive->unpack(path);
        if (!common::util::openToAll(path))
            throw std::runtime_error("This can't be brought to the disk: " + path.string());
    }
}

} // namespace package
