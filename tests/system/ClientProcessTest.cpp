#include "system/ClientProcess.h"

#include <fstream>
#include <vector>

#include <catch2/catch.hpp>

#include "common/ScopedHandle.h"
#include "support/HeldFile.h"
#include "support/HelperPackage.h"
#include "support/TestMachine.h"
#include "system/ProgramStart.h"
#include "text/Text.h"

TEST_CASE("Another client is found among many programs of its name that can't be opened") {
    const TestMachine machine;
    const auto ours = machine.folder() / "ours";
    std::filesystem::copy_file("/usr/bin/sleep", ours);
    sign(ours);
    const auto start = [&](const std::string& folder) {
        const auto program = machine.folder() / folder / "VeyradeskService.exe";
        std::filesystem::create_directory(program.parent_path());
        std::filesystem::copy_file(ours, program);
        PROCESS_INFORMATION started{};
        REQUIRE(common::util::startProgram(program, {L'"' + text::toWide(program.string()) + L"\" 100"},
                                           started));
        CloseHandle(started.hThread);
        return std::pair(program, std::make_unique<common::ScopedHandle>(started.hProcess));
    };
    std::vector<std::unique_ptr<common::ScopedHandle>> processes;
    std::vector<std::shared_ptr<ForkedProcess>> holders;
    for (int i = 0; i < 50; ++i) {
        auto [program, process] = start("a" + std::to_string(i));
        processes.push_back(std::move(process));
        // A running program can't be held up, but what has taken its place can.
        std::filesystem::remove(program);
        holders.push_back(holdUp(program));
    }
    auto [program, process] = start("client");
    processes.push_back(std::move(process));
    CHECK(helper::findNeighbours() == std::set{program.parent_path()});
    for (const auto& each : processes) TerminateProcess(each->get(), 0);
}

TEST_CASE("Nobody waits for another user's folder that never answers, nor misses those that do") {
    const TestMachine machine;
    const auto silent = machine.folder() / "silent", other = machine.folder() / "other";
    std::filesystem::create_directory(silent);
    const auto holder = holdUp(silent / "params.json");
    const auto read = [](const std::filesystem::path& folder) {
        std::ifstream(folder / "params.json").get();
        return true;
    };
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 3; ++i) CHECK(helper::findAnswering({silent, other}, read) == std::set{other});
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(10));
}
