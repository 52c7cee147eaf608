// Measures how soon another process continues a session, compared with the first start of the same
// installation. Also measures how the main thread copes with a program that hangs.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "LogTime.h"
#include "bench/Median.h"
#include "support/AnswerTimes.h"
#include "support/StoredCredentials.h"
#include "support/SupportSession.h"

namespace {

constexpr auto mainProcess = "VeyradeskService.exe";
constexpr auto hello = "tag=health-session-connected";

// The times until the hello: from the first log line of the first process, from the start of the machine, and
// from the customer's consent. Medians in milliseconds.
void takeOver(benchmark::State& state) {
    std::vector<double> started, restarted, elevated;
    for (auto _ : state) {
        {
            const SupportSession session({"-regsvc"});
            const auto& client = session.client;
            started.push_back(timeOfLine(client, mainProcess, "srv", 0, hello) -
                              timeOfLine(client, mainProcess, "", 0, " - "));
            client.play("shut-down");
            const auto from = client.log(mainProcess, "srv").size();
            const double begin = timeOfDay();
            client.play("restart");
            restarted.push_back(timeOfLine(client, mainProcess, "srv", from, hello) - begin);
        }
        const SupportSession session;
        const auto& client = session.client;
        session.isListedAs("arrived");
        session.technician("pick-up 1 Anna");
        client.play("set consent ask");
        session.technician(R"(command 1 ServiceModeRequest {"username":"","password":""})");
        Installation::waitFor([&] { return client.play("consent").find("May ") != std::string::npos; });
        const double begin = timeOfDay();
        client.play("consent accept");
        elevated.push_back(timeOfLine(client, mainProcess, "srv", 0, hello) - begin);
        state.SetIterationTime(elevated.back() / 1000);
    }
    state.counters["first_start_ms"] = median(started);
    state.counters["after_restart_ms"] = median(restarted);
    state.counters["after_consent_ms"] = median(elevated);
}
BENCHMARK(takeOver)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

// How long the main thread takes to answer a question, without and with a hanging tools program: the median
// and the longest time in milliseconds. On a busy host, the longest time also depends on the host.
void hangingTools(benchmark::State& state) {
    for (auto _ : state) {
        const SupportSession session({"-regsvc"});
        const auto& client = session.client;
        const auto askUntil = [&](const std::string& name, auto isOver) {
            const auto before = session.backend.output().size();
            while (!isOver()) session.technician("chat 1 /diag help");
            const auto times = answerTimes(session.backend.output().substr(before));
            state.counters[name + "_median_ms"] = median(times);
            state.counters[name + "_longest_ms"] =
                times.empty() ? 0 : *std::max_element(times.begin(), times.end());
        };
        const auto journal = [&] { return client.play("journal"); };
        session.isListedAs("arrived");
        session.technician("pick-up 1 Anna");
        session.isListedAs("picked up");
        const auto end = timeOfDay() + 5000;
        askUntil("usual", [&] {
            journal();
            return timeOfDay() > end;
        });
        session.technician("hold 1");

        client.play("shut-down");
        storeCredentials(client, "nobody", "");
        installHangingTools(client);
        client.play("set sign-in-at-start no");
        const auto from = client.log(mainProcess, "srv").size();
        client.play("restart");
        timeOfLine(client, mainProcess, "srv", from, hello);
        session.technician("resume 1");
        timeOfLine(client, mainProcess, "srv", from, "try to login with user");
        askUntil("hanging", [&] { return journal().find("Ctrl+Alt+Del") != std::string::npos; });
    }
}
BENCHMARK(hangingTools)->Iterations(1);

} // namespace
