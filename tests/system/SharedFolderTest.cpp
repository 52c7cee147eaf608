#include "system/SharedFolder.h"

#include <catch2/catch.hpp>
#include <filesystem>

#include "common/Folders.h"
#include "windows.h"

namespace fs = std::filesystem;
using boost::interprocess::message_queue;

TEST_CASE("Message queues are files in the installation, for its owner only") {
    const auto folder = common::util::getAppDataFolder() / "ipc";
    const auto name = "SharedFolderTest" + std::to_string(GetCurrentProcessId());
    fs::remove_all(folder);
    {
        message_queue queue(boost::interprocess::create_only, name.c_str(), 4, 16);
        queue.send("ping", 4, 0);
    }
    CHECK(fs::is_regular_file(folder / name));
    CHECK(fs::status(folder.parent_path()).permissions() == fs::perms::owner_all);
    {
        message_queue queue(boost::interprocess::open_only, name.c_str());
        CHECK(queue.get_num_msg() == 1);
    }
    CHECK(message_queue::remove(name.c_str()));
}
