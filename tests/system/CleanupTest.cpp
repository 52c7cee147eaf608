#include <fstream>

#include <catch2/catch.hpp>

#include "support/TestMachine.h"
#include "system/Cleanup.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"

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

} // namespace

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
