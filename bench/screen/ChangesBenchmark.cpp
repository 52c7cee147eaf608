// Measures the cost of following the screen with each way to notice changes, with 30 pictures in a second at
// 1920 x 1080: the share of a core, the wake-ups in a second, and the pixels that are read for a picture.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "screen/server/IQDMScreenServer.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

constexpr auto duration = 5s;
constexpr int picturesPerSecond = 30;

double processorSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// The wake-ups of all present threads.
double wakeUps() {
    double all = 0;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::ifstream status(thread.path() / "status");
        for (std::string word; status >> word;) {
            double count = 0;
            if (word == "voluntary_ctxt_switches:" && status >> count) all += count;
        }
    }
    return all;
}

// Something that moves on the screen as long as this object exists.
class Scene {
public:
    explicit Scene(const char* command) : _program(command ? popen(command, "w") : nullptr) {
        std::this_thread::sleep_for(1500ms);
    }
    ~Scene() {
        if (!_program) return;
        std::system("xdotool search --class 'xclock|XTerm' windowkill > /dev/null 2>&1");
        pclose(_program);
    }

private:
    std::FILE* const _program;
};

struct {
    const char* name;
    const char* command;
} const scenes[] = {
    {"still", nullptr},
    {"clock", "exec setpriv --pdeathsig TERM xclock -update 1 -geometry 200x200+300+200 2> /dev/null"},
    {"video",
     "exec setpriv --pdeathsig TERM xterm -geometry 100x40+300+200 -e "
     "'while :; do cat /usr/share/common-licenses/GPL-3; sleep 0.03; done' 2> /dev/null"},
};

void follow(benchmark::State& state) {
    const TestMachine machine;
    const MachineScreen display("1920x1080");
    for (auto _ : state) {
        for (const auto& [name, command] : scenes) {
            const Scene scene(command);
            const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(
                CreateScreenServer(), &DestroyScreenServer);
            const auto screen = server->CreateScreen();
            auto providers = static_cast<DWORD>(state.range(0));
            screen->Start(providers, QDMGrabber::BitBlt);
            screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr});
            const auto take = [&] {
                CQDMFrame frame;
                screen->GetNextFrame(frame);
                screen->ReleaseFrame();
            };
            // The first picture is always whole, and does not count.
            for (int i = 0; i < picturesPerSecond; ++i) take();
            auto& statistics = screen->GetStat();
            statistics.Enable();
            const double processor = processorSeconds(), sleeps = wakeUps();
            const auto start = std::chrono::steady_clock::now();
            constexpr int count = picturesPerSecond * duration.count();
            for (int i = 0; i < count; ++i) {
                take();
                std::this_thread::sleep_until(start + (i + 1) * 1'000'000us / picturesPerSecond);
            }
            const std::string prefix = std::string(name) + ", ";
            constexpr auto seconds = static_cast<double>(duration.count());
            state.counters[prefix + "%"] = 100 * (processorSeconds() - processor) / seconds;
            state.counters[prefix + "wake-ups"] = (wakeUps() - sleeps) / seconds;
            state.counters[prefix + "pixels"] =
                static_cast<double>(statistics.GetAndReset()[L"TotalNumberOfPixelsGrabbed"]) / count;
        }
    }
}
// 2048: everything is new each time. 10: the windows report changes. 64: pictures are compared.
BENCHMARK(follow)->Arg(2048)->Arg(10)->Arg(64)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
