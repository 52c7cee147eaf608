// Measures how soon the agent's icon appears in the tray, and what it costs while nothing happens, compared
// with a bare Qt icon.

#include <benchmark/benchmark.h>
#include <signal.h>

#include <chrono>
#include <cstring>
#include <thread>

#include "ProcessFigures.h"
#include "Rest.h"
#include "platform/desktop/Screen.h"
#include "support/Built.h"
#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

using namespace std::chrono_literals;

namespace {

// Plays the tray of the screen. It gets an event for each new icon.
class Tray {
public:
    Tray() : _window(xcb_generate_id(_screen.connection())) {
        xcb_create_window(_screen.connection(), XCB_COPY_FROM_PARENT, _window, _screen.root(), 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        constexpr char name[] = "_NET_SYSTEM_TRAY_S0";
        const platform::XcbReply<xcb_intern_atom_reply_t> tray(xcb_intern_atom_reply(
            _screen.connection(), xcb_intern_atom(_screen.connection(), 0, std::strlen(name), name),
            nullptr));
        xcb_set_selection_owner(_screen.connection(), _window, tray->atom, XCB_CURRENT_TIME);
        xcb_flush(_screen.connection());
    }

    void waitForIcon() const {
        while (
            const platform::XcbReply<xcb_generic_event_t> event{xcb_wait_for_event(_screen.connection())}) {
            if ((event->response_type & 0x7f) == XCB_CLIENT_MESSAGE) return;
        }
    }

private:
    const platform::Screen _screen;
    const xcb_window_t _window;
};

void install(const Installation& agent, benchmark::State& state) {
    const bool isBare = state.range() == 0;
    state.SetLabel(isBare ? "bare" : "ours");
    agent.install(built(isBare ? "bench/BareTray.exe" : "bin/VeyradeskUnattendedUi.exe"),
                  InstalledAgent::tray);
}

void timeToIcon(benchmark::State& state) {
    const InstalledAgent agent;
    const MachineScreen screen;
    install(agent, state);
    for (auto _ : state) {
        const Tray tray;
        const auto start = std::chrono::steady_clock::now();
        const auto id = agent.start(InstalledAgent::tray);
        tray.waitForIcon();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        kill(static_cast<pid_t>(id), SIGKILL);
        agent.waitForExit(id);
    }
}
BENCHMARK(timeToIcon)
    ->Arg(0)
    ->Arg(1)
    ->Arg(0)
    ->Arg(1)
    ->Iterations(20)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

void rest(benchmark::State& state) {
    const StandIn servers;
    const InstalledAgent agent(servers.url());
    const MachineScreen screen("1280x800 --tray");
    trustAuthority();
    servers.tell("admit any");
    install(agent, state);
    agent.waitForExit(agent.start(InstalledAgent::program, {"-regsvc"}));
    const auto id = agent.waitForProcess(InstalledAgent::tray);
    std::this_thread::sleep_for(30s);
    reportRest(state, 20s, "VeyradeskUnattendedUi");
    state.counters["memory_MB"] = memory("VmRSS", id);
    // Without the memory that it shares with other processes.
    state.counters["own_memory_MB"] = memory("RssAnon", id);
}
BENCHMARK(rest)->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
