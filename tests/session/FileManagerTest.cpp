#include "session/files/FileManager.h"

#include <fstream>
#include <future>
#include <optional>

#include <catch2/catch.hpp>

#include "common/Folders.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

using namespace solvane::service;
using common::FileTransferInfo;

TEST_CASE("A technician is led to no other computer") {
    using Result = common::FMFolderContent::Result;
    TestPlatform platform;
    FileManager manager("", *platform, platform.scheduler());
    const auto file = platform.folder() / "file";
    std::ofstream(file) << "text";
    // As long as nobody cuts them off, two slashes lead here where there are no such computers.
    for (const std::string before : {"", "/", "\\", "\\\\", "\\??\\UNC"}) {
        INFO(before);
        const bool isHere = before.empty();
        std::promise<Result> result;
        manager.getFolderContent(before + platform.folder().string(), [&](const auto& content) {
            result.set_value(content.result);
            return std::async(std::launch::deferred, [] {});
        });
        CHECK(result.get_future().get() == (isHere ? Result::Listed : Result::Failed));
        std::optional<common::FileProblem> problem;
        manager.prepareFileTransfer(before + file.string(), TransferType::Requested,
                                    [&](const auto& info) { problem = info.problem; });
        REQUIRE(platform.runUntil([&] { return problem.has_value(); }));
        CHECK(problem == (isHere ? common::FileProblem::None : common::FileProblem::Unreadable));
    }
}

TEST_CASE("The client's own files, which hold its tokens, go to no technician") {
    TestPlatform platform;
    FileManager manager("", *platform, platform.scheduler());
    const auto folder = common::util::getModuleDirectory(), data = common::util::getAppDataFolder();
    const auto link = platform.folder() / "link";
    std::filesystem::create_symlink(folder / "FileManagerTest.JSON", link);
    const auto other = platform.folder() / "other";
    std::filesystem::create_directories(other / "appdata");
    std::ofstream(other / "VeyradeskService.exe") << "another client";
    for (const auto& file :
         {folder / "FileManagerTest.json.spare", link, data / "FileManagerTest", other / "params.json",
          other / "appdata/CachedEvents.log", platform.folder() / "a.json"}) {
        INFO(file);
        std::ofstream(file) << "{}";
        std::optional<common::FileProblem> problem;
        manager.prepareFileTransfer(file, TransferType::Requested,
                                    [&](const auto& info) { problem = info.problem; });
        REQUIRE(platform.runUntil([&] { return problem.has_value(); }));
        const bool isCustomers = file.filename() == "a.json";
        CHECK((problem == common::FileProblem::None) == isCustomers);
        std::filesystem::remove(std::filesystem::canonical(file));
    }
}

TEST_CASE("A file is taken as far as the customer was told of its size") {
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx("root FOLDER; location /Transfer/Download { try_files /data =404; }");
    std::ofstream(server.folder() / "data") << std::string(8'000'000, 'x');
    const auto folder = platform.folder() / "received";
    std::filesystem::create_directory(folder);
    FileManager manager("https://127.0.0.1:" + std::to_string(server.port()), *platform,
                        platform.scheduler());
    const auto receive = [&](std::int64_t announced) {
        const auto guid = std::to_string(announced);
        FileTransferInfo info;
        info.guid = guid;
        info.size = announced;
        std::optional<common::FileProblem> end;
        manager.downloadFile(
            info, {(folder / guid).string()}, [&](auto problem, const auto&) { end = problem; },
            [](const auto&) {});
        CHECK(platform.runUntil([&] { return end.has_value(); }));
        return end;
    };
    CHECK(receive(5000) == common::FileProblem::Lost);
    CHECK(receive(7'998'000) == common::FileProblem::Lost);
    CHECK(std::filesystem::is_empty(folder));
    CHECK(receive(8'000'000) == common::FileProblem::None);
}
