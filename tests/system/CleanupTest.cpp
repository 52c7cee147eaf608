#include <sys/mount.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "support/Contents.h"
#include "support/ForkedProcess.h"
#include "support/TestMachine.h"
#include "system/AgentPrograms.h"
#include "system/Cleanup.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "text/Text.h"

namespace {

namespace fs = std::filesystem;

fs::path makeFolder(const fs::path& path, const char* program) {
    fs::create_directories(path / "appdata");
    std::ofstream(path / program) << "program";
    return path;
}

int cleanUp(const fs::path& folder) {
    const auto command = common::util::commandRemoving(folder);
    PROCESS_INFORMATION information{};
    REQUIRE(common::util::startProgram(common::util::programOf(command), {command}, information));
    const common::ScopedHandle process(information.hProcess), thread(information.hThread);
    return common::util::waitForProcessExitCodeWithTimeout(process.get(), 60'000);
}

// One that goes on for long, whatever is said at its end.
void writeProgram(const fs::path& path, const std::string& end) {
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << contentsOf("/usr/bin/sleep") << end;
    fs::permissions(path, fs::perms(0755));
}

bool isProgram(const fs::path& path, const std::string& end) {
    const auto content = contentsOf(path);
    return content.size() > end.size() && content.substr(content.size() - end.size()) == end &&
           fs::status(path).permissions() == fs::perms(0755);
}

class RunningProgram {
public:
    explicit RunningProgram(const fs::path& path)
        : _process([path](const auto&) { return execl(path.c_str(), path.c_str(), "1000", nullptr); }) {
        const auto link = "/proc/" + std::to_string(_process.id()) + "/exe";
        std::error_code early;
        while (!fs::equivalent(link, path, early)) std::this_thread::yield();
    }

private:
    const ForkedProcess _process;
};

} // namespace

TEST_CASE("Programs that run make way for an update, and those for the former ones") {
    const TestMachine machine;
    using namespace common::util;
    const auto folder = machine.folder() / "agent", program = folder / "VeyradeskProcessChecker.exe";
    const auto fresh = updateFolder(folder) / "new";
    writeProgram(program, "former");
    writeProgram(fresh / program.filename(), "fresh");
    const RunningProgram former(program);
    // The system lets nobody write over it.
    const auto source = text::toWide((fresh / program.filename()).string()),
               target = text::toWide(program.string());
    CHECK_FALSE(ReplaceFileW(target.c_str(), source.c_str(), nullptr, 0, nullptr, nullptr));
    CHECK_FALSE(MoveFileExW(source.c_str(), target.c_str(), MOVEFILE_REPLACE_EXISTING));
    REQUIRE(isProgram(program, "former"));

    REQUIRE(replaceFiles(fresh, folder));
    CHECK(isProgram(program, "fresh"));
    const RunningProgram update(program);
    // No answer counts before all are in place.
    const bool areInPlace = GENERATE(false, true);
    if (!areInPlace) {
        fs::rename(trialMark(folder), updateFolder(folder) / "undo");
        settleUpdate(folder);
    }

    // Something else keeps one of them away for some time.
    const auto kept = folder / "VeyradeskUi.exe";
    writeProgram(updateFolder(folder) / "old" / kept.filename(), "kept");
    fs::create_directories(kept / "folder");
    CHECK(undoUpdate(folder));
    CHECK(isProgram(program, "former"));
    // The former agent's answer is no word for the fresh one.
    settleUpdate(folder);
    fs::remove_all(kept);
    CHECK(undoUpdate(folder));
    CHECK(isProgram(kept, "kept"));
    CHECK_FALSE(fs::exists(updateFolder(folder)));
    CHECK_FALSE(undoUpdate(folder));
}

TEST_CASE("An update that is done stays so, whoever holds the folder of the former programs") {
    const TestMachine machine;
    using namespace common::util;
    const auto folder = machine.folder() / "agent", program = folder / "VeyradeskUi.exe";
    const auto fresh = updateFolder(folder) / "new", replaced = updateFolder(folder) / "old";
    writeProgram(program, "former");
    writeProgram(fresh / program.filename(), "fresh");
    REQUIRE(replaceFiles(fresh, folder));
    if (mount(replaced.c_str(), replaced.c_str(), nullptr, MS_BIND, nullptr) != 0) {
        REQUIRE(errno == EPERM);
        WARN("This takes the right to mount a folder.");
        return;
    }
    settleUpdate(folder);
    REQUIRE(umount(replaced.c_str()) == 0);
    CHECK_FALSE(undoUpdate(folder));
    CHECK(isProgram(program, "fresh"));
    CHECK_FALSE(fs::exists(updateFolder(folder)));
}

TEST_CASE("A clean-up removes the installation and needs no file, which others could change meanwhile") {
    const TestMachine machine;
    const auto beside = machine.folder() / "programs";
    const auto folder = makeFolder(beside / "our (new) client", "VeyradeskService.exe");
    CHECK(cleanUp(folder) == 0);
    CHECK(fs::exists(beside));
    CHECK(fs::is_empty(beside));
}

TEST_CASE("Nothing but an installation is ever removed") {
    const TestMachine machine;
    const auto client = makeFolder(machine.folder() / "client", "VeyradeskService.exe");
    const auto documents = makeFolder(machine.folder() / "documents", "letter.txt");
    const auto build = makeFolder(machine.folder() / "build" / "bin", "VeyradeskService.exe");
    std::ofstream(machine.folder() / "build" / "CMakeCache.txt") << "cache";
    for (const auto& folder : {documents, build, client / "appdata" / ".."}) {
        INFO(folder);
        CHECK(cleanUp(folder) == 1);
        CHECK(fs::exists(folder));
    }
}
