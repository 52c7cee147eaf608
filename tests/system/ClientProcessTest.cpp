#include "system/ClientProcess.h"

#include <deque>
#include <fstream>
#include <vector>

#include <catch2/catch.hpp>

#include "support/HeldFile.h"
#include "support/OtherClient.h"
#include "support/TestMachine.h"

TEST_CASE("Another client is found among many programs of its name that can't be opened") {
    const TestMachine machine;
    std::deque<OtherClient> clients;
    std::vector<std::shared_ptr<ForkedProcess>> holders;
    for (int i = 0; i < 50; ++i) {
        const auto& program = clients.emplace_back(machine.folder() / ("a" + std::to_string(i))).program;
        // A running program can't be held up, but what has taken its place can.
        std::filesystem::remove(program);
        holders.push_back(holdUp(program));
    }
    const OtherClient client(machine.folder() / "client");
    CHECK(helper::findNeighbours() == std::set{client.program.parent_path()});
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
