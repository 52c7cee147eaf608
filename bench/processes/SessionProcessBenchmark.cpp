// Measures the main process of a session: how soon it says hello, compared with a small program that makes
// the same request and opens the same WebSocket; and its cost while nothing happens.

#include <benchmark/benchmark.h>

#include <csignal>
#include <fstream>
#include <thread>

#include "Rest.h"
#include "TestedClient.h"
#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"
#include "support/Installation.h"
#include "support/Keeper.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

using namespace std::chrono_literals;

namespace {

constexpr auto service = "VeyradeskService.exe";

// Only asks for the session of a PIN and opens its WebSocket.
int sayHello(const std::string& website) {
    const auto scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 1ms);
    QtCorePlatform platform(scheduler.get(), nullptr, "Benchmark");
    const auto query = platform.createHttpQuery();
    const auto socket = platform.createWebSocket();
    bool isSaid = false;
    socket->setConnectedHandler([&](const auto&, auto, const auto&, const auto&) {
        // A valid hello that names no session.
        socket->sendBinaryMessage({12, 0, 0, 0, 8, 0, 12, 0, 11, 0, 4, 0, 8, 0, 0, 0,
                                   12, 0, 0, 0, 0, 0, 0,  2, 4,  0, 4, 0, 4, 0, 0, 0});
    });
    socket->setBinaryMessageSentHandler([&](bool) { isSaid = true; });
    query->setUrl(website + "/Applet/api/Sessions/v1/InitPrivateSession");
    query->setOperation(IHttpQuery::Operation::Post);
    query->setContentType("application/json");
    query->setBody(R"({"PrivateCode":"123456","SessionType":"9","SupportedFeatures":[]})");
    query->setFinishedHandler([&](bool) { socket->open("wss" + website.substr(5) + "/session"); });
    query->execute();
    scheduler->runWhile([&] { return !isSaid; });
    return 0;
}

struct Customer {
    Customer() {
        trustAuthority();
        backend.tell("open 123456");
    }

    std::size_t hellos() const {
        std::size_t count = 0;
        const auto output = backend.output();
        for (auto at = output.find("ConnectToSession"); at != std::string::npos;
             at = output.find("ConnectToSession", at + 1)) {
            ++count;
        }
        return count;
    }

    const StandIn backend;
    const Installation client;
    const MachineScreen screen;
};

template <typename Start>
void measureHello(benchmark::State& state, const Customer& customer, const Start& start) {
    for (auto _ : state) {
        const auto before = customer.hellos();
        const auto begin = std::chrono::steady_clock::now();
        const auto process = start();
        while (customer.hellos() == before) std::this_thread::sleep_for(200us);
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        kill(static_cast<pid_t>(process), SIGKILL);
        customer.client.waitForExit(process);
    }
}

void hello(benchmark::State& state) {
    const Customer customer;
    chooseClient(customer.client, state.range());
    measureHello(state, customer, [&] {
        std::ofstream(customer.client.folder() / "params.json")
            << R"({"PinCode":"123456","WebsiteUrl":")" << customer.backend.url() << R"("})";
        return customer.client.start(service, {"-RegisteredProcess"});
    });
}
BENCHMARK(hello)->Arg(0)->Arg(1)->Iterations(15)->UseManualTime()->Unit(benchmark::kMillisecond);

void bareHello(benchmark::State& state) {
    const Customer customer;
    std::filesystem::copy_file("/proc/self/exe", customer.client.folder() / "Hello");
    measureHello(state, customer, [&] {
        return customer.client.start("Hello", {"hello", customer.backend.url()});
    });
}
BENCHMARK(bareHello)->Iterations(15)->UseManualTime()->Unit(benchmark::kMillisecond);

void pickedUpAtRest(benchmark::State& state) {
    const Customer customer;
    std::ofstream(customer.client.folder() / "params.json")
        << R"({"PinCode":"123456","WebsiteUrl":")" << customer.backend.url() << R"("})";
    customer.client.start(service, {"-RegisteredProcess", "-Service"});
    while (customer.hellos() == 0) std::this_thread::sleep_for(10ms);
    customer.backend.tell("pick-up 1 Anna");
    std::this_thread::sleep_for(5s);
    reportRest(state, 30s, service);
}
BENCHMARK(pickedUpAtRest)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

int main(int argc, char** argv) {
    if (argc == 3 && argv[1] == std::string("hello")) return sayHello(argv[2]);
    splitOff();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
