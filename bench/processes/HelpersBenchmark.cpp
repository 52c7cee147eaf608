// Measures the agent's helpers: a large package compared with `unzip`, the effect on the agent's main thread
// and memory, and the cost of idle modules.

#include <benchmark/benchmark.h>

#include <csignal>
#include <cstdio>
#include <optional>
#include <thread>

#include "LongestWait.h"
#include "ProcessFigures.h"
#include "Rest.h"
#include "agent/helpers/Helpers.h"
#include "agent/helpers/UnzipController.h"
#include "common/Folders.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "support/HelperPackage.h"
#include "support/Installation.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"
#include "support/TestPlatform.h"

using namespace std::chrono_literals;
using namespace solvane::unattended;
namespace fs = std::filesystem;

namespace {

constexpr char program[] = "AlertsModule.exe";

// Makes a package with 200 MB of programs.
fs::path makeLargePackage(const fs::path& folder) {
    constexpr std::uintmax_t size = 200'000'000;
    const auto files = folder / "files";
    fs::create_directories(files);
    fs::copy_file(built("tests/Helper"), files / program);
    std::uintmax_t copied = 0;
    for (int copy = 0; copied < size; ++copy) {
        for (const auto& file : fs::directory_iterator(built("bin"))) {
            if (!file.is_regular_file() || copied >= size) continue;
            fs::copy_file(file, files / (std::to_string(copy) + file.path().filename().string()));
            copied += file.file_size();
        }
    }
    const auto package = folder / "large.zip";
    pack(files, package);
    fs::remove_all(files);
    return package;
}

void unpackedByAgent(benchmark::State& state) {
    TestPlatform platform;
    const auto large = makeLargePackage(platform.folder());
    // Signs the package, since not all of its programs are signed.
    sign(large);
    const auto package = platform.folder() / "downloads/package.zip";
    UnzipController controller(platform.scheduler().createTaskQueue("Unzip"));
    for (auto _ : state) {
        state.PauseTiming();
        fs::remove_all(platform.folder() / "1.0");
        fs::create_directories(package.parent_path());
        fs::create_hard_link(large, package);
        state.ResumeTiming();
        std::optional<bool> result;
        controller.unzip(package, platform.folder() / "1.0", program,
                         [&](bool isThere) { result = isThere; });
        platform.runUntil([&] { return result.has_value(); });
        if (!result.value_or(false)) state.SkipWithError("it was not unpacked");
    }
}
BENCHMARK(unpackedByAgent)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

void unpackedByUnzip(benchmark::State& state) {
    const TestMachine machine;
    const auto large = makeLargePackage(machine.folder());
    for (auto _ : state) {
        state.PauseTiming();
        fs::remove_all(machine.folder() / "1.0");
        state.ResumeTiming();
        runInShell("unzip -q '" + large.string() + "' -d '" + (machine.folder() / "1.0").string() + "'");
    }
}
BENCHMARK(unpackedByUnzip)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

// Downloads and starts a module while the main thread has other work.
void fetchedAndStarted(benchmark::State& state) {
    TestPlatform platform;
    const auto home = common::util::getModuleDirectory() / "externalmodules";
    fs::remove_all(home);
    trustAuthority();
    const auto server = startNginx(R"(location / {
        root FOLDER;
        add_header Content-Disposition "attachment; filename=package.zip";
    })");
    const auto address = "https://127.0.0.1:" + std::to_string(server.port()) + '/';
    fs::copy_file(makeLargePackage(platform.folder()), server.folder() / "package.zip");
    sign(server.folder() / "package.zip");
    fs::create_directories(server.folder() / "win-x86");
    std::ofstream(server.folder() / "win-x86/latest.json")
        << R"({"version":"1.0","url":")" << address << "package.zip\"}";
    common::ComputerParams params;
    params.setValue(param::AlertsModuleUrl, address);
    params.setValue(param::ExternalModuleTokenExpDate, "1000000");
    const auto helpers = makeHelpers(platform.scheduler(), params, *platform);
    // Only memory that is used after this point counts.
    platform.runUntil([] { return false; }, 1s);
    std::ofstream("/proc/self/clear_refs") << 5;
    const auto before = memory("VmRSS");

    OtherWork work(platform.scheduler());
    for (auto _ : state) {
        helpers.modules->start();
        const bool isThere =
            platform.runUntil([&] { return fs::exists(home / "AlertsModule/journal"); }, 120s);
        if (!isThere) state.SkipWithError("it was not started");
    }
    state.counters["more_MB"] = memory("VmHWM") - before;
    work.report(state);
    helpers.modules->stop();
    fs::remove_all(home);
}
BENCHMARK(fetchedAndStarted)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// The tool agent-helpers runs the helpers in the same way as the agent, and nothing else.
void atRest(benchmark::State& state, const std::vector<std::string>& modules) {
    const TestMachine machine;
    trustAuthority();
    const StandIn servers;
    const auto folder = machine.folder() / "agent";
    for (const auto& module : modules) {
        const auto package = machine.folder() / (module + ".zip");
        packHelper(module + ".exe", package);
        servers.tell("package " + module + " 1.0 " + package.string());
    }
    const auto command = built("tools/agent-helpers") + " '" + folder.string() + "' --service " +
                         servers.url() + " ExternalModuleTokenExpDate=1000000 >/dev/null 2>&1";
    std::FILE* const input = popen(command.c_str(), "w");
    if (!modules.empty()) {
        std::fputs("start\n", input);
        std::fflush(input);
    }
    for (const auto& module : modules)
        Installation::waitFor([&] { return fs::exists(folder / "externalmodules" / module / "journal"); });
    // After this time, the start is over.
    std::this_thread::sleep_for(15s);
    reportRest(state, 60s, "agent-helpers.exe");
    std::fputs("quit\n", input);
    pclose(input);
}
void withoutModules(benchmark::State& state) {
    atRest(state, {});
}
void withThreeModules(benchmark::State& state) {
    atRest(state, {"AlertsModule", "PatchManagementModule", "AntivirusModule"});
}
BENCHMARK(withoutModules)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(withThreeModules)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
