#include "session/files/FileManager.h"

#include <atomic>
#include <fstream>
#include <functional>
#include <future>
#include <optional>
#include <tuple>

#include <catch2/catch.hpp>

#include "common/Folders.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

namespace fs = std::filesystem;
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

TEST_CASE("A technician's page can ask for many folders at once") {
    constexpr int folders = 200;
    TestPlatform platform;
    FileManager manager("", *platform, platform.scheduler());
    std::atomic<int> listed = 0, answered = 0;
    for (int i = 0; i < folders; ++i) {
        manager.getFolderContent(platform.folder(), [&](const auto& content) {
            if (content.result == common::FMFolderContent::Result::Listed) ++listed;
            ++answered;
            return std::async(std::launch::deferred, [] {});
        });
    }
    CHECK(platform.runUntil([&] { return answered == folders; }));
    CHECK(listed == folders);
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

TEST_CASE("A technician gets what a file was when it was asked for, wherever its path leads by then") {
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx("root FOLDER; dav_methods PUT; create_full_put_path on;");
    FileManager manager("https://127.0.0.1:" + std::to_string(server.port()), *platform,
                        platform.scheduler());
    const auto data = common::util::getAppDataFolder(), place = platform.folder() / "place";
    const auto secret = common::util::getModuleDirectory() / "FileManagerTest.secret";
    std::ofstream(secret) << "another user's";
    const auto log = data / "FileManagerTest.log";
    std::ofstream(data / "FileManagerTest") << "a token";
    const std::tuple<const char*, fs::path, TransferType, std::function<void()>> cases[] = {
        {"a folder that has become the client's", place / "FileManagerTest", TransferType::Requested,
         [&] {
             fs::remove_all(place);
             fs::create_directory_symlink(data, place);
         }},
        {"a log that is a link", log, TransferType::LogFile, [&] { fs::create_symlink(secret, log); }},
        {"a log with another name", log, TransferType::LogFile, [&] { fs::create_hard_link(secret, log); }},
    };
    for (const auto& [name, path, type, change] : cases) {
        INFO(name);
        fs::create_directory(place);
        std::ofstream(path) << "harmless";
        const auto prepare = [&, &path = path, &type = type] {
            std::optional<FileTransferInfo> info;
            manager.prepareFileTransfer(path, type, [&](const auto& found) { info = found; });
            REQUIRE(platform.runUntil([&] { return info.has_value(); }));
            return *info;
        };
        const auto upload = [&](const FileTransferInfo& info) {
            std::optional<common::FileProblem> end;
            manager.uploadFile(
                info, [&](auto problem, const auto&) { end = problem; }, [](const auto&) {});
            CHECK(platform.runUntil([&] { return end.has_value(); }));
            return end;
        };
        const auto info = prepare();
        CHECK(info.problem == common::FileProblem::None);
        CHECK(upload(info) == common::FileProblem::None);
        fs::remove(path);
        change();
        CHECK(upload(info) == common::FileProblem::Unreadable);
        CHECK(prepare().problem == common::FileProblem::Unreadable);
        fs::remove(path);
    }
    fs::remove(secret);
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
    // Rounded down, and up.
    CHECK(receive(7'999'488) == common::FileProblem::None);
    CHECK(receive(8'000'512) == common::FileProblem::None);
}
