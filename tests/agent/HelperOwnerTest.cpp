// The agent's helpers with real servers, in the hands of the tool that stands for the agent.

#include <csignal>
#include <cstdio>
#include <fstream>

#include <catch2/catch.hpp>

#include "agent/helpers/VersionFolder.h"
#include "support/ForkedProcess.h"
#include "support/HelperPackage.h"
#include "support/Installation.h"
#include "support/StandIn.h"
#include "system/SessionProcesses.h"
#include "text/Text.h"

namespace fs = std::filesystem;

namespace {

const std::vector<std::string> modules{"AlertsModule", "PatchManagementModule", "AntivirusModule"};

// The tool while it runs. Killed at the end, unless it has ended by then.
class Owner {
public:
    Owner(const fs::path& folder, const StandIn& servers) : _folder(folder) {
        const auto command = "echo $$ >'" + _pidFile.string() + "'; exec " + built("tools/agent-helpers") +
                             " '" + folder.string() + "' --service " + servers.url() + " >'" +
                             _output.string() + "' 2>&1";
        _input = popen(command.c_str(), "w");
        Installation::waitFor([this] { return contentsOf(_pidFile).find('\n') != std::string::npos; });
        _process = std::stoi(contentsOf(_pidFile));
    }
    ~Owner() {
        if (!_input) return;
        kill(_process, SIGKILL);
        pclose(_input);
        fs::remove(_pidFile);
    }

    void tell(const std::string& command) const {
        std::fprintf(_input, "%s\n", command.c_str());
        std::fflush(_input);
    }
    void quit() {
        tell("quit");
        pclose(std::exchange(_input, nullptr));
        fs::remove(_pidFile);
    }
    std::string output() const { return contentsOf(_output); }

private:
    const fs::path _folder;
    const fs::path _pidFile = _folder.string() + ".pid";
    const fs::path _output = _folder.string() + ".output";
    std::FILE* _input;
    int _process = 0;
};

std::vector<DWORD> running(const std::string& module) {
    std::vector<DWORD> ids;
    WTS_PROCESS_INFOW* list = nullptr;
    DWORD count = 0;
    REQUIRE(WTSEnumerateProcessesW(nullptr, 0, 1, &list, &count));
    for (DWORD i = 0; i < count; ++i) {
        if (text::toUtf8(list[i].pProcessName) == module + ".exe") ids.push_back(list[i].ProcessId);
    }
    WTSFreeMemory(list);
    return ids;
}

// One of each, and of this version.
bool isAtWork(const std::string& version) {
    for (const auto& module : modules) {
        const auto ids = running(module);
        if (ids.size() != 1) return false;
        const auto program = common::wts::GetProcessImagePath(ids.front());
        if (program.parent_path().filename() != version) return false;
    }
    return true;
}

} // namespace

TEST_CASE(
    "Whenever the owner of the modules is killed, its successor has one of each, of the right version") {
    const TestMachine machine;
    trustAuthority();
    const StandIn servers;
    const auto folder = machine.folder() / "agent";
    fs::create_directories(folder);
    const auto offer = [&](const std::string& version) {
        for (const auto& module : modules) {
            const auto package = machine.folder() / (module + version + ".zip");
            packHelper(module + ".exe", package, 10'000'000);
            servers.tell("package " + module + ' ' + version + ' ' + package.string());
        }
    };
    runInShell(
        "/usr/bin/python3 -c \"import jwt, time; print(jwt.encode({'exp': int(time.time()) + 86400 * 30}, "
        "'k' * 32))\" >'" +
        (machine.folder() / "token").string() + "'");

    offer("1.0");
    {
        Owner owner(folder, servers);
        owner.tell("token " + contentsOf(machine.folder() / "token"));
        REQUIRE(Installation::waitFor([] { return isAtWork("1.0"); }));
    }
    CHECK(isAtWork("1.0"));

    offer("2.0");
    for (const auto* const step :
         {"download started", "install-starting", "install-starting", "module-starting"}) {
        const Owner owner(folder, servers);
        owner.tell("start");
        // The one before may have come further before it was killed.
        CHECK(Installation::waitFor(
            [&] { return owner.output().find(step) != std::string::npos || isAtWork("2.0"); }));
    }
    Owner owner(folder, servers);
    owner.tell("start");
    // Its own ones, not those that a killed one has left.
    const auto hasStartedAll = [&] {
        const auto output = owner.output();
        std::size_t count = 0;
        for (auto at = output.find("module-starting"); at != std::string::npos;
             at = output.find("module-starting", at + 1))
            ++count;
        return count == modules.size();
    };
    REQUIRE(Installation::waitFor([&] { return hasStartedAll() && isAtWork("2.0"); }));
    for (const auto& module : modules) {
        const auto home = folder / "externalmodules" / module;
        CHECK(Installation::waitFor([&] { return !fs::exists(home / "1.0"); }));
        CHECK(fs::is_empty(home / "downloads"));
        CHECK_FALSE(fs::exists(home / "unpacking"));
    }
    owner.quit();
    for (const auto& module : modules) CHECK(running(module).empty());
}

TEST_CASE("A version whose removal was cut off goes the next time") {
    using namespace solvane::unattended;
    const TestMachine machine;
    const auto old = machine.folder() / "1.0";
    const std::string program = "Module.exe";
    fs::create_directory(old);
    std::ofstream(old / program) << program;
    for (int i = 0; i < 20'000; ++i) std::ofstream(old / std::to_string(i));
    {
        const auto count = [&] {
            std::error_code isGone;
            return std::distance(fs::directory_iterator(old, isGone), {});
        };
        const ForkedProcess remover([&](const ForkedProcess::Tell&) {
            removeOtherVersions(machine.folder(), "2.0", program);
            return 0;
        });
        while (count() > 10'000) {
        }
        remover.signal(SIGKILL);
    }
    CHECK((fs::exists(old / program) || !fs::exists(old) || fs::is_empty(old)));
    removeOtherVersions(machine.folder(), "2.0", program);
    CHECK_FALSE(fs::exists(old));
}
