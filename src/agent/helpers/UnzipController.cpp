#include "agent/helpers/UnzipController.h"

#include <stdexcept>
#include <utility>

#include "system/ForeignCode.h"
#include "system/SignCertificate.h"
#include "system/SignedArchive.h"

namespace solvane::unattended {

namespace fs = std::filesystem;

namespace {

constexpr char foreign[] = " has another signer than this program";

} // namespace

void UnzipController::unzip(const fs::path& package, const fs::path& folder, const std::string& program,
                            Completion completion) {
    _worker.run(
        [this, package, folder, program] {
            const bool isInstalled = install(package, folder, program);
            std::error_code error;
            fs::remove_all(package.parent_path(), error);
            if (error) {
                _logger.warning("Could not remove zip file (%s), error: %s", package.c_str(),
                                error.message().c_str());
            }
            return isInstalled;
        },
        std::move(completion));
}

bool UnzipController::install(const fs::path& package, const fs::path& folder, const std::string& program) {
    const auto unpacked = folder.parent_path() / "unpacking";
    std::error_code error;
    // An agent that was killed may have left files here.
    fs::remove_all(unpacked, error);
    fs::create_directories(unpacked, error);
    if (error) {
        _logger.error("Could not create unzip folder %s", unpacked.c_str());
        return false;
    }
    if (extract(package, unpacked, program) && place(unpacked, folder)) return true;
    fs::remove_all(unpacked, error);
    return false;
}

bool UnzipController::extract(const fs::path& package, const fs::path& folder, const std::string& program) {
    try {
        // Some packages are signed as a whole. The others hold signed programs.
        if (auto archive = common::util::openSignedArchive(package)) {
            extract(*archive, folder);
        } else {
            common::ZipArchive plain(package);
            extract(plain, folder);
            if (const auto code = common::util::findForeignCode(folder); !code.empty())
                throw std::runtime_error(code.lexically_relative(folder).string() + foreign);
        }
        // The agent checks this again before each start, so a program without it would never run.
        if (!common::util::hasOwnSigner(folder / program)) throw std::runtime_error(program + foreign);
        return true;
    } catch (const std::runtime_error& error) {
        _logger.error("Unzip - %s", error.what());
        return false;
    }
}

void UnzipController::extract(common::ZipArchive& archive, const fs::path& folder) {
    while (archive.next()) {
        const auto path = folder / archive.name();
        if (archive.isFolder()) {
            std::error_code error;
            fs::create_directories(path, error);
            if (error) throw std::runtime_error("Could not create directory.");
        } else {
            archive.unpack(path, [this] { return !_isOver; });
        }
    }
}

bool UnzipController::place(const fs::path& unpacked, const fs::path& folder) {
    std::error_code error;
    if (fs::exists(folder, error)) {
        _logger.warning("Unzip to folder already contains files, removing it. Folder: %s.", folder.c_str());
        fs::remove_all(folder, error);
    }
    if (!error) fs::rename(unpacked, folder, error);
    if (error) _logger.error("Could not put %s into its place: %s", folder.c_str(), error.message().c_str());
    return !error;
}

} // namespace solvane::unattended
