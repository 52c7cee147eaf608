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
    CHECK(fs::status(folder).permissions() == fs::perms::owner_all);
    {
        message_queue queue(boost::interprocess::open_only, name.c_str());
        CHECK(queue.get_num_msg() == 1);
    }
    CHECK(message_queue::remove(name.c_str()));

    // What somebody else has put in its place goes, and not what it points to.
    const auto elsewhere = folder.parent_path() / "elsewhere";
    fs::create_directory(elsewhere);
    fs::remove_all(folder);
    fs::create_symlink(elsewhere, folder);
    message_queue(boost::interprocess::create_only, name.c_str(), 4, 16);
    CHECK(fs::is_directory(fs::symlink_status(folder)));
    CHECK(fs::is_empty(elsewhere));
    fs::remove_all(folder);
    fs::remove(elsewhere);
}
