// Measures how soon the customer sees a window, compared with a bare Qt window.

#include <benchmark/benchmark.h>
#include <signal.h>

#include <chrono>
#include <fstream>

#include "platform/desktop/Screen.h"
#include "support/Built.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"

namespace {

// Gets an event for each window that appears.
class Watcher {
public:
    Watcher() {
        const std::uint32_t wanted = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
        xcb_change_window_attributes(_screen.connection(), _screen.root(), XCB_CW_EVENT_MASK, &wanted);
        xcb_flush(_screen.connection());
    }

    void waitForWindow() const {
        while (
            const platform::XcbReply<xcb_generic_event_t> event{xcb_wait_for_event(_screen.connection())}) {
            if ((event->response_type & 0x7f) == XCB_MAP_NOTIFY) return;
        }
    }

private:
    const platform::Screen _screen;
};

void show(benchmark::State& state, const Installation& client, const std::string& program) {
    for (auto _ : state) {
        const Watcher watcher;
        const auto start = std::chrono::steady_clock::now();
        const auto id = client.start(program);
        watcher.waitForWindow();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        kill(static_cast<pid_t>(id), SIGKILL);
        client.waitForExit(id);
    }
}

void customersWindow(benchmark::State& state) {
    const Installation client;
    const MachineScreen screen;
    client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
    std::ofstream(client.folder() / "params.json") << R"({"ChatEnabled":1})";
    show(state, client, "VeyradeskUi.exe");
}
BENCHMARK(customersWindow)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

void bareWindow(benchmark::State& state) {
    const Installation client;
    const MachineScreen screen;
    client.install(built("bench/BareWindow.exe"), "VeyradeskUi.exe");
    show(state, client, "VeyradeskUi.exe");
}
BENCHMARK(bareWindow)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
