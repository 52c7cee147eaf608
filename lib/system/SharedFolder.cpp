#include "system/SharedFolder.h"

#include <filesystem>

#include "common/Folders.h"

namespace boost::interprocess::ipcdetail {

void get_shared_dir(std::string& folder) {
    const auto data = common::util::getAppDataFolder();
    if (data.empty()) throw interprocess_exception("there is no application-data folder");
    const auto path = data / "ipc";
    std::error_code error;
    std::filesystem::create_directory(path, error);
    if (error) throw interprocess_exception(error.message().c_str());
    folder = path.string();
}

} // namespace boost::interprocess::ipcdetail
