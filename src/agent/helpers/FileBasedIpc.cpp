#include "agent/helpers/FileBasedIpc.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <utility>

#include <boost/algorithm/string/replace.hpp>

#include "common/Folders.h"

namespace solvane::unattended {

namespace fs = std::filesystem;

FileBasedIpc::FileBasedIpc(fs::path folder) : _folder(std::move(folder)) {
    // If this fails, so does each message, which is logged.
    common::util::createPrivateDirectory(_folder);
}

fs::path FileBasedIpc::nextFile() {
    using namespace std::chrono;
    const auto now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    _lastName = std::max(now, _lastName + 1);
    std::error_code error;
    while (fs::exists(_folder / (std::to_string(_lastName) + ".txt"), error)) ++_lastName;
    return _folder / (std::to_string(_lastName) + ".txt");
}

void FileBasedIpc::send(const std::string& message) {
    const auto path = nextFile();
    // Written beside the folder, so that the module never reads half a message.
    const auto unfinished = _folder.string() + ".new";
    std::ofstream file(unfinished, std::ios::binary);
    file << boost::replace_all_copy(message, "\n", "\r\n");
    file.close();
    std::error_code error;
    if (file) fs::rename(unfinished, path, error);
    if (file && !error) return;
    _logger.error("Could not open ipc path for external module, path: %s.", path.c_str());
    fs::remove(unfinished, error);
}

} // namespace solvane::unattended
