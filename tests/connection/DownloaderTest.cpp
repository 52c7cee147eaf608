#include "connection/Downloader.h"

#include <algorithm>
#include <catch2/catch.hpp>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>

#include "support/Contents.h"
#include "support/LogLines.h"
#include "support/ManualTaskQueue.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

namespace fs = std::filesystem;

namespace {

// A downloader with a real server, and a clock that the test controls.
struct Downloads {
    explicit Downloads(const std::string& configuration) : server(startNginx(configuration)) {
        trustAuthority();
        fs::create_directory(folder);
        auto ownQueue = std::make_unique<ManualTaskQueue>();
        queue = ownQueue.get();
        downloader = common::Downloader::create(std::move(ownQueue), *platform);
    }

    void download(const std::string& path = "/file?token=geheim") {
        downloader->download(address(path), folder, [this](bool success, const fs::path& file) {
            results.push_back({success, file});
        });
        queue->settle();
    }
    bool waitForResult() {
        return platform.runUntil([&] { return !results.empty(); });
    }
    std::string address(const std::string& path) const {
        return "https://localhost:" + std::to_string(server.port()) + path;
    }
    long files() const { return std::distance(fs::directory_iterator(folder), {}); }

    struct Result {
        bool success;
        fs::path file;
    };

    TestPlatform platform;
    const ServerProcess server;
    const fs::path folder = platform.folder() / "downloads";
    std::vector<Result> results;
    ManualTaskQueue* queue = nullptr;
    std::unique_ptr<common::IDownloader> downloader;
};

} // namespace

TEST_CASE("A download gets the name that the server gives, and stays in its folder") {
    const auto [disposition, name] = GENERATE(table<std::string, std::string>({
        {"attachment; FileName=Report.zip", "Report.zip"},
        {R"(attachment; filename="a b.zip"; x=y)", "a b.zip"},
        {"attachment; filename=a.zip ; x=y", "a.zip"},
        {"attachment; filename=../../../a.zip", "a.zip"},
        {R"(attachment; filename="C:\\Windows\\a.zip")", "a.zip"},
        {"attachment; filename=a.bat\x01.exe", "a.bat"},
        {"attachment; filename=..", ""},
        {"attachment; filename=", ""},
        {R"(attachment; filename=")", ""},
        {"attachment", ""},
    }));
    Downloads downloads("location / { add_header Content-Disposition '" + disposition +
                        "'; return 200 content; }");
    downloads.download();
    REQUIRE(downloads.waitForResult());
    CHECK(downloads.results[0].success == !name.empty());
    CHECK(downloads.results[0].file == (name.empty() ? fs::path() : downloads.folder / name));
    CHECK(downloads.files() == !name.empty());
    if (!name.empty()) CHECK(contentsOf(downloads.results[0].file) == "content");
}

TEST_CASE("A download that fails is tried six times, and told once") {
    const LogLines log;
    Downloads downloads("access_log FOLDER/requests; location / { return 503; }");
    // The server writes its log after the answer, so wait for the line.
    const auto hasTried = [&](int times) {
        return downloads.platform.runUntil([&] {
            const auto requests = contentsOf(downloads.server.folder() / "requests");
            return std::count(requests.begin(), requests.end(), '\n') == times;
        });
    };
    downloads.download();
    for (int i = 1; i < 6; ++i) {
        CHECK(downloads.platform.runUntil([&] { return downloads.queue->nextDelay() == 2000; }));
        CHECK(hasTried(i));
        downloads.queue->advance(2000);
    }
    REQUIRE(downloads.waitForResult());
    CHECK(hasTried(6));
    CHECK(downloads.queue->nextDelay() == -1);
    CHECK(downloads.results.size() == 1);
    CHECK_FALSE(downloads.results[0].success);

    CHECK(downloads.downloader->removeFailedDownload());
    CHECK_FALSE(fs::exists(downloads.folder));
    CHECK_FALSE(downloads.downloader->removeFailedDownload());
    CHECK(log.count("geheim") == 0);
}

TEST_CASE("A download that can't be written is told at once") {
    Downloads downloads("add_header Content-Disposition filename=taken; location / { return 200 content; }");
    SECTION("no folder") {
        fs::remove(downloads.folder);
        downloads.download();
        REQUIRE(downloads.waitForResult());
        CHECK(downloads.results[0].file.empty());
    }
    SECTION("its name is taken by a folder") {
        fs::create_directory(downloads.folder / "taken");
        downloads.download();
        REQUIRE(downloads.waitForResult());
        CHECK(downloads.results[0].file == downloads.folder / "taken");
        CHECK(downloads.files() == 1);
    }
    SECTION("there is no destination") {
        downloads.downloader->download(downloads.address("/"), {}, [&](bool success, const fs::path& file) {
            downloads.results.push_back({success, file});
        });
        REQUIRE(downloads.results.size() == 1);
    }
    CHECK_FALSE(downloads.results[0].success);
    CHECK(downloads.queue->nextDelay() == -1);
}

TEST_CASE("A document is given as text") {
    Downloads downloads("location /document { return 200 $http_user_agent; } location / { return 404; }");
    std::optional<int> status;
    std::string document;
    const auto keep = [&](int answer, const std::string& text) {
        status = answer;
        document = text;
    };
    downloads.downloader->get(downloads.address("/document"), keep);
    CHECK(downloads.platform.runUntil([&] { return status.has_value(); }));
    CHECK(status == 200);
    CHECK(document == "Windows NT 10.0");

    status.reset();
    downloads.downloader->get(downloads.address("/other"), keep);
    CHECK(downloads.platform.runUntil([&] { return status.has_value(); }));
    CHECK(status == 1);
    CHECK(document.empty());
}

TEST_CASE("A document that is asked for ends the wait for the former one") {
    Downloads downloads(
        "location /slow { limit_rate 1; return 200 0123456789012345678901234567890123456789; }"
        "location /document { return 200 text; }");
    std::vector<int> answers;
    const auto keep = [&](int status, const auto&) { answers.push_back(status); };
    downloads.downloader->get(downloads.address("/slow"), keep);
    downloads.platform.runUntil([] { return false; }, std::chrono::milliseconds(300));
    downloads.downloader->get(downloads.address("/document"), keep);
    CHECK(downloads.platform.runUntil([&] { return answers.size() == 2; }));
    CHECK(answers == std::vector{1, 200});
}

TEST_CASE("A downloader that goes takes its downloads with it") {
    Downloads downloads("location / { limit_rate 1; return 200; }");
    downloads.download();
    downloads.downloader->get(downloads.address("/"),
                              [&](int, const auto&) { downloads.results.push_back({}); });
    // The file has no name until the download is complete, so look at the open files.
    const auto isReceiving = [&] {
        const fs::directory_iterator open("/proc/self/fd");
        return std::any_of(begin(open), end(open), [&](const fs::directory_entry& file) {
            std::error_code closed;
            return fs::read_symlink(file, closed).parent_path() == downloads.folder;
        });
    };
    CHECK(downloads.platform.runUntil(isReceiving));
    downloads.downloader.reset();
    CHECK(downloads.platform.runUntil([&] { return !isReceiving(); }));
    CHECK(downloads.files() == 0);
    downloads.platform.runUntil([] { return false; }, std::chrono::milliseconds(100));
    CHECK(downloads.results.empty());
}
