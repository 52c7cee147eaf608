#include "system/SharedFolder.h"

#include <filesystem>

#include "common/Folders.h"
#include "common/SharedFile.h"

namespace boost::interprocess::ipcdetail {

void get_shared_dir(std::string& folder) {
    namespace fs = std::filesystem;
    const auto data = common::util::getAppDataFolder();
    if (data.empty()) throw interprocess_exception("there is no application-data folder");
    const auto path = data / "ipc";
    if (!common::removeForeign(path)) throw interprocess_exception("the folder for queues is another user's");
    std::error_code error;
    // The system's processes, an administrator's and the session user's are all run by the owner of the
    // installation. Nobody else gets in.
    if (fs::create_directory(path, error)) {
        fs::permissions(path, fs::perms::owner_all, error);
    } else if (common::isForeign(path)) {
        throw interprocess_exception("another user has just made the folder for queues");
    }
    if (error) throw interprocess_exception(error.message().c_str());
    folder = path.string();
}

} // namespace boost::interprocess::ipcdetail
