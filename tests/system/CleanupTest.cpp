#include <fstream>

#include <catch2/catch.hpp>

#include "common/ScopedHandle.h"
#include "support/Contents.h"
#include "support/TestMachine.h"
#include "system/Cleanup.h"
#include "text/Text.h"
#include "windows.h"

namespace {

namespace fs = std::filesystem;

fs::path makeFolder(const fs::path& path, const char* program) {
    fs::create_directories(path / "appdata");
    std::ofstream(path / program) << "program";
    return path;
}

// The exit code of whatever runs the file.
DWORD run(const fs::path& batch) {
    const auto file = text::toWide(batch.string());
    SHELLEXECUTEINFOW info{};
    info.cbSize = sizeof(info);
    info.fMask = SEE_MASK_NOCLOSEPROCESS;
    info.lpFile = file.c_str();
    REQUIRE(ShellExecuteExW(&info));
    const common::ScopedHandle process(info.hProcess);
    REQUIRE(WaitForSingleObject(process.get(), 60000) == WAIT_OBJECT_0);
    DWORD code = 0;
    REQUIRE(GetExitCodeProcess(process.get(), &code));
    return code;
}

} // namespace

TEST_CASE("The clean-up file removes the installation and then itself") {
    const TestMachine machine;
    const auto folder = makeFolder(machine.folder() / "our client", "VeyradeskService.exe");
    const auto batch = machine.folder() / "cleanup0042.bat";
    std::ofstream(batch) << "left by one that was cut short";
    REQUIRE(common::util::writeCleanupBatchFile(batch, folder));
    const auto text = contentsOf(batch);
    CHECK(std::count(text.begin(), text.end(), '\n') == 8);
    CHECK(text.find("\r\n    rd /s /q \"" + folder.string() + "\"\r\n") != std::string::npos);
    CHECK(text.substr(text.rfind('\n') + 1) == "del \"" + batch.string() + '"');

    CHECK(run(batch) == 0);
    CHECK_FALSE(fs::exists(folder));
    CHECK_FALSE(fs::exists(batch));
    CHECK(fs::exists(machine.folder()));
}

TEST_CASE("Nothing but an installation beside the clean-up file is ever removed") {
    const TestMachine machine;
    const auto client = makeFolder(machine.folder() / "client", "VeyradeskService.exe");
    const auto documents = makeFolder(machine.folder() / "documents", "letter.txt");
    const auto build = makeFolder(machine.folder() / "build" / "bin", "VeyradeskService.exe");
    std::ofstream(machine.folder() / "build" / "CMakeCache.txt") << "cache";

    const struct {
        fs::path batch;
        fs::path folder;
        const char* added;
    } cases[] = {
        {machine.folder() / "cleanup0001.bat", documents, ""},
        {machine.folder() / "build" / "cleanup0001.bat", build, ""},
        {machine.folder() / "build" / "cleanup0002.bat", client, ""},
        {machine.folder() / "cleanup0002.bat", client / "appdata" / "..", ""},
        {machine.folder() / "cleanup0003.bat", client, "\r\ndel \"/etc/hosts\""},
        {machine.folder() / "other.bat", client, ""},
    };
    for (const auto& [batch, folder, added] : cases) {
        INFO(batch << " for " << folder);
        REQUIRE(common::util::writeCleanupBatchFile(batch, folder));
        std::ofstream(batch, std::ios::app | std::ios::binary) << added;
        CHECK(run(batch) == 1);
        CHECK(fs::exists(folder));
    }
}
