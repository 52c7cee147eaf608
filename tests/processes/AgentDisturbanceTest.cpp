// A computer whose agent is installed, updated and removed while programs are killed at random moments. After
// each round it must be within reach. What fails comes again with the same seed:
// TEST_SEED=4711 ./test --long AgentDisturb. That takes a minute, and half an hour with
// TEST_MINUTES=30 build/tests/AgentDisturbanceTest "[long]"

#include <signal.h>
#include <unistd.h>

#include <future>
#include <optional>
#include <set>
#include <thread>

#include <catch2/catch.hpp>

#include "platform/system/ProcessTable.h"
#include "support/Contents.h"
#include "support/Disturbance.h"
#include "support/Reach.h"
#include "text/Text.h"
#include "windows.h"

using namespace std::chrono_literals;

namespace {

constexpr auto company = "1001";

bool isVictim(const std::string& program) {
    return program.rfind("Veyradesk", 0) == 0 || program == "unattended-updater.exe" || program == "cmd.exe";
}

// Each once.
std::vector<std::string> running() {
    std::set<std::string> programs;
    for (const auto& process : platform::runningProcesses()) {
        if (const auto name = process.executable.filename().string(); isVictim(name)) programs.insert(name);
    }
    return {programs.begin(), programs.end()};
}

void killWhere(const std::function<bool(const std::string& program)>& isMeant) {
    for (const auto& process : platform::runningProcesses()) {
        const auto program = process.executable.filename().string();
        if (process.id != GetCurrentProcessId() && isMeant(program))
            kill(static_cast<pid_t>(process.id), SIGKILL);
    }
}

std::string describe(const Reach& reach) {
    return reach.service.tell("devices") + reach.machine.play("services") + reach.machine.play("processes") +
           reach.machine.play("journal");
}

} // namespace

TEST_CASE("A computer is within reach, whatever its agent was killed at", "[.long]") {
    auto random = makeRandom();
    std::optional<OwnDisk> disk;
    if (geteuid() == 0) disk.emplace();
    const Reach reach;
    // It tells itself why not.
    const auto installs = [&] { return reach.installs(company); };
    REQUIRE(installs());

    const auto isWithinReach = [&] {
        // An end that the servers have not noticed yet is none that a technician could live with.
        std::this_thread::sleep_for(1s);
        return reach.shows("devices", {"company 1001", "Windows 10"}, 150s);
    };
    REQUIRE(isWithinReach());
    const auto device = [&] {
        const auto devices = reach.service.tell("devices");
        const auto line = devices.rfind('\n', devices.size() - 2) + 1;
        return devices.substr(line, devices.find(' ', line) - line);
    };
    const auto order = [&](const std::string& what) {
        // Who is away can't be told.
        try {
            reach.service.tell(what);
        } catch (const std::exception& refused) {
            std::cout << "  " << refused.what() << std::endl;
        }
    };
    // Drawn beforehand: the work and what disturbs it go on side by side.
    std::chrono::milliseconds pause{};
    const auto installAgain = [&] {
        std::this_thread::sleep_for(pause);
        return installs();
    };
    int version = 0;
    // Whether an agent is there afterwards. Who installs one and sees it fail does it again.
    const std::vector<std::pair<const char*, std::function<bool()>>> works{
        {"nothing", [] { return true; }},
        {"install",
         [&] {
             installs();
             return true;
         }},
        {"update",
         [&] {
             order("update " + device() + " 7." + std::to_string(++version));
             return true;
         }},
        {"remove, and install",
         [&] {
             order("uninstall " + device());
             return installAgain();
         }},
        {"remove at the computer, and install",
         [&] {
             try {
                 reach.remove(company);
             } catch (const std::exception&) {
                 std::cout << "  The remover was killed" << std::endl;
             }
             return installAgain();
         }},
    };
    const std::vector<std::pair<const char*, std::function<void()>>> disturbances{
        {"kill",
         [&] {
             const auto programs = running();
             if (programs.empty()) return;
             const auto program = programs[random() % programs.size()];
             std::cout << "  kill " << program << std::endl;
             killWhere([&](const auto& each) { return each == program; });
         }},
        {"end of the session", [&] { reach.machine.play("end-session"); }},
        {"loss of power",
         [&] {
             killWhere([](const auto& program) { return isVictim(program) || program == "services.exe"; });
             reach.machine.play("restart");
         }},
        {"cut", [&] { reach.service.tell("cut"); }},
        {"full disk",
         [&] {
             if (!disk) return;
             const FullDisk full(reach.folder(company).parent_path());
             std::this_thread::sleep_for(std::chrono::milliseconds(random() % 4000));
         }},
    };

    int rounds = 0, lost = 0;
    const auto minutes = std::chrono::minutes(given("TEST_MINUTES", 1));
    for (const auto end = std::chrono::steady_clock::now() + minutes;
         std::chrono::steady_clock::now() < end;) {
        const auto& [work, doWork] = works[random() % works.size()];
        std::cout << ++rounds << ": " << work << std::endl;
        pause = std::chrono::milliseconds(random() % 8000);
        auto done = std::async(std::launch::async, doWork);
        for (auto count = 1 + random() % 3; count > 0; --count) {
            std::this_thread::sleep_for(std::chrono::milliseconds(random() % 4000));
            const auto& [name, disturb] = disturbances[random() % disturbances.size()];
            std::cout << "  " << name << std::endl;
            disturb();
        }
        if (!done.get()) REQUIRE(installs());
        if (isWithinReach()) continue;
        ++lost;
        std::cout << "  NOT WITHIN REACH\n" << describe(reach) << std::endl;
        REQUIRE(installs());
        REQUIRE(isWithinReach());
    }
    std::cout << rounds << " rounds, " << lost << " times not within reach" << std::endl;
    CHECK(lost == 0);
    CHECK(reach.service.crashReports().empty());
}
