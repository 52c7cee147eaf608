#include <catch2/catch.hpp>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>

#include "agent/AppletController.h"
#include "agent/UnattendedUpdateController.h"
#include "common/Folders.h"
#include "common/params/CommandLineParams.h"
#include "support/Built.h"
#include "support/HelperPackage.h"
#include "support/Installation.h"
#include "support/LogLines.h"
#include "support/TestPlatform.h"

using namespace solvane::unattended;
namespace fs = std::filesystem;

namespace {

std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

constexpr char service[] = "https://127.0.0.1/";

// Has what the service would have, by its addresses, and gives it at once; what is "late", when it is asked
// to.
struct Shelf final : common::IDownloader {
    explicit Shelf(std::map<std::string, std::string> files) : files(std::move(files)) {}

    void download(const std::string& url, const fs::path& folder, Downloaded downloaded,
                  std::uint32_t) override {
        asked += url + ' ';
        if (files.count(url) == 0 || folder.empty()) return downloaded(false, {});
        const auto path = folder / "package.exe";
        std::ofstream(path, std::ios::binary) << files.at(url);
        downloaded(true, path);
    }
    bool removeFailedDownload() override { return false; }
    void get(const std::string& url, Got got) override {
        REQUIRE(url.rfind(service, 0) == 0);
        const auto name = url.substr(std::string(service).size());
        asked += name + ' ';
        if (name == "late") return late.push_back(std::move(got));
        files.count(name) ? got(200, files.at(name)) : got(1, {});
    }

    const std::map<std::string, std::string> files;
    std::string asked;
    std::vector<Got> late;
};

struct Tray final : IUserInterfaceController {
    using Status = interprocess::ipcmessages::AppletDownloadStatus;

    bool send(const interprocess::ipcmessages::IpcMessage& message) override {
        heard.push_back(std::get<Status>(message).status);
        return true;
    }
    bool sendSync(const interprocess::ipcmessages::IpcMessage& message) override { return send(message); }

    std::vector<Status::Status> heard;
};

} // namespace

// One test, since all of it lies in one folder beside the program.
TEST_CASE("The agent keeps only what a session can begin with, and starts only its own signer's packages") {
    const LogLines log;
    TestPlatform platform;
    const auto note = platform.folder() / "note";
    setenv("NOTE", note.c_str(), 1);
    const auto package = read(built("tests/NotingPackage"));
    auto altered = package;
    altered.replace(altered.find("NOTE"), 4, "EVIL");
    const auto programs = common::util::getModuleDirectory();
    const auto downloads = programs / "downloads";
    fs::remove_all(downloads);
    const auto queue = [&] { return platform.scheduler().createTaskQueue("test"); };

    // Session parameters
    const auto before = fs::current_path();
    fs::current_path(platform.folder());
    auto shelf = std::make_unique<Shelf>(std::map<std::string, std::string>{
        // Whoever has seen this computer may know its salt, with which the file would count as our own.
        {"good", R"({"Salt":"other","SessionId":"1","\u0053alt":"pepper"})"},
        {"page", "<html>Please log in</html>"},
        {"list", "[]"},
        {"cut", R"({"SessionId":)"},
        {"v1", package},
        {"whole", package},
    });
    auto& asked = shelf->asked;
    auto& late = shelf->late;
    common::CommandLineParams params({"agent", "-Salt", "pepper"});
    Tray tray;
    AppletController applets(params, queue(), std::move(shelf), tray);
    const auto has = [&](const std::string& url) {
        std::optional<bool> saved;
        applets.downloadParams(
            service + url, [] { return true; }, [&](bool result) { saved = result; });
        return saved.value();
    };
    // What comes when nobody wants it any more is not kept.
    bool isWanted = true;
    applets.downloadParams(
        service + std::string("late"), [&] { return isWanted; }, [](bool isSaved) { CHECK_FALSE(isSaved); });
    CHECK(has("good"));
    isWanted = false;
    REQUIRE(late.size() == 1);
    late.front()(200, R"({"SessionId":"late"})");
    for (const auto* const url : {"page", "list", "cut", "nowhere"}) CHECK_FALSE(has(url));
    CHECK(read("params.json") == "{\"SessionId\":\"1\"}\n");
    CHECK((fs::status("params.json").permissions() & fs::perms::others_all) == fs::perms::none);

    // Packages of the session client
    const auto isStarted = [&](const std::string& text) {
        const bool isThere = platform.runUntil([&] { return read(note).find(text) != std::string::npos; });
        fs::remove(note);
        return isThere;
    };
    asked.clear();
    applets.startApplet("whole", "v1", service + std::string("good"), "5.1");
    CHECK(isStarted("[-regsvc][-Salt][pepper][-destination]["));
    applets.startApplet("whole", "v1", service + std::string("good"), "5.1");
    CHECK(isStarted("[-skipParams]"));
    CHECK(asked == "v1 good good ");
    CHECK(tray.heard == std::vector{Tray::Status::Status::Started, Tray::Status::Status::Finished});
    // It would load what somebody has put beside it.
    std::ofstream(downloads / "5.1" / "part.so") << "";
    applets.startApplet("whole", "v1", service + std::string("good"), "5.1");
    CHECK(isStarted("[-skipParams]"));
    CHECK(asked == "v1 good good v1 good ");
    CHECK(std::distance(fs::directory_iterator(downloads / "5.1"), {}) == 1);
    CHECK(fs::current_path() == platform.folder());
    // A version that would lead elsewhere counts for none.
    applets.startApplet("whole", "v1", service + std::string("good"), "../..");
    CHECK(isStarted("[-regsvc][-Salt][pepper]"));
    CHECK(asked == "v1 good good v1 good whole ");
    fs::current_path(before);

    // Updates
    UnattendedUpdateController updates(
        queue(), std::make_unique<Shelf>(std::map<std::string, std::string>{
                     {"good", package}, {"altered", altered}, {"strange", "#!/bin/sh"}}));
    const auto update = [&](const std::string& url) {
        std::optional<bool> result;
        const auto keep = [&](bool success) { result = success; };
        updates.downloadUpdate(url, "6.0", keep);
        REQUIRE(platform.runUntil([&] { return result.has_value(); }));
        CHECK(*result == updates.hasDownloadedUpdate());
        if (!*result) return false;
        result.reset();
        updates.installUpdate(L"my service", keep);
        REQUIRE(platform.runUntil([&] { return result.has_value(); }));
        CHECK_FALSE(updates.hasDownloadedUpdate());
        return *result;
    };
    for (const auto* const url : {"nowhere", "altered", "strange"}) CHECK_FALSE(update(url));
    CHECK_FALSE(fs::exists(note));
    for (const auto& entry : fs::recursive_directory_iterator(downloads)) CHECK(entry.is_directory());
    // One that waits goes with the next one, also where that can't be fetched.
    for (const auto* const url : {"good", "nowhere"}) {
        bool isOver = false;
        updates.downloadUpdate(url, "6.0", [&](bool) { isOver = true; });
        REQUIRE(platform.runUntil([&] { return isOver; }));
    }
    CHECK_FALSE(updates.hasDownloadedUpdate());
    CHECK(update("good"));
    CHECK(isStarted("[-serviceId][my service][-wd][" + programs.string() + "]"));
    // What was there before is gone.
    CHECK(std::distance(fs::directory_iterator(downloads), {}) == 1);
    fs::remove_all(downloads);
}
