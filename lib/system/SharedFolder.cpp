#include "system/SharedFolder.h"

#include <filesystem>

#include "common/Folders.h"

namespace boost::interprocess::ipcdetail {

void get_shared_dir(std::string& folder) {
    const auto path = common::util::getAppDataFolder() / "ipc";
    std::error_code error;
    std::filesystem::create_directory(path, error);
    if (error) throw interprocess_exception(error.message().c_str());
    folder = path.string();
}

} // namespace boost::interprocess::ipcdetail
