// Measures the client's connections to the servers: binary messages over a WebSocket compared with a bare
// QWebSocket, the memory for a download of 1 GB, 500 small files, and the processor time of an idle link.

#include <benchmark/benchmark.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "ProcessFigures.h"
#include "qt-platform/TestService.h"
#include "support/Inbox.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

namespace {

constexpr int messageCount = 1000;

std::string plainAddress(const EchoServer& server) {
    return "ws://127.0.0.1:" + std::to_string(server.port());
}

void reportMessages(benchmark::State& state) {
    state.SetItemsProcessed(state.iterations() * messageCount);
    state.SetBytesProcessed(2 * state.iterations() * messageCount * state.range());
}

void bareWebSocket(benchmark::State& state) {
    TestPlatform platform;
    EchoServer server;
    QThread thread;
    QWebSocket socket;
    int received = 0;
    Inbox<int> rounds;
    socket.moveToThread(&thread);
    thread.start();
    const auto run = [&](auto call) {
        QMetaObject::invokeMethod(&socket, call, Qt::BlockingQueuedConnection);
    };
    run([&] {
        QObject::connect(&socket, &QWebSocket::connected, &socket, [&] { rounds.put(0); });
        QObject::connect(&socket, &QWebSocket::binaryMessageReceived, &socket, [&] {
            if (++received % messageCount == 0) rounds.put(0);
        });
        socket.open(QUrl(QString::fromStdString(plainAddress(server))));
    });
    rounds.waitFor(1);

    const QByteArray message(static_cast<int>(state.range()), 'x');
    std::size_t round = 1;
    for (auto _ : state) {
        run([&] {
            for (int i = 0; i < messageCount; ++i) socket.sendBinaryMessage(message);
        });
        rounds.waitFor(++round);
    }
    reportMessages(state);
    run([&] { socket.abort(); });
    thread.quit();
    thread.wait();
}

void clientWebSocket(benchmark::State& state) {
    TestPlatform platform;
    EchoServer server;
    const auto socket = platform->createWebSocket();
    bool isConnected = false;
    int received = 0;
    socket->setConnectedHandler([&](auto&&...) { isConnected = true; });
    socket->setBinaryMessageReceivedHandler([&](const auto&) { ++received; });
    socket->open(plainAddress(server));
    platform.runUntil([&] { return isConnected; });

    const std::vector<std::uint8_t> message(static_cast<std::size_t>(state.range()), 'x');
    for (auto _ : state) {
        received = 0;
        for (int i = 0; i < messageCount; ++i) socket->sendBinaryMessage(message);
        platform.runUntil([&] { return received == messageCount; });
    }
    reportMessages(state);
}

void download(benchmark::State& state) {
    const auto server = startNginx("root FOLDER;");
    TestPlatform platform;
    trustAuthority();
    std::ofstream(server.folder() / "file").close();
    std::filesystem::resize_file(server.folder() / "file", 1 << 30);
    double mostMemory = 0;
    for (auto _ : state) {
        // Resets the peak of the memory.
        std::ofstream("/proc/self/clear_refs") << 5;
        const auto idle = memory("VmRSS");
        const auto query = platform->createHttpQuery();
        int success = -1;
        query->setUrl("https://localhost:" + std::to_string(server.port()) + "/file");
        query->setFinishedHandler([&](bool result) { success = result; });
        query->downloadFile((platform.folder() / "file").string());
        platform.runUntil([&] { return success != -1; }, std::chrono::minutes(5));
        if (success != 1) state.SkipWithError("the download failed");
        mostMemory = std::max(mostMemory, memory("VmHWM") - idle);
    }
    state.SetBytesProcessed(state.iterations() << 30);
    state.counters["MB above idle"] = mostMemory;
}

void idleLink(benchmark::State& state) {
    TestPlatform platform;
    const TestService service;
    const auto socket = platform->createWebSocket();
    bool isConnected = false;
    socket->setConnectedHandler([&](auto&&...) { isConnected = true; });
    socket->open(service.address());
    platform.runUntil([&] { return isConnected; });
    for (auto _ : state) {
        // Counts the processor time of all threads while this one sleeps.
        const auto before = std::clock();
        std::this_thread::sleep_for(std::chrono::seconds(5));
        state.counters["CPU ms a minute"] =
            12e3 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC;
    }
}

// Files as small as letters, one after the other or many at once.
void smallUploads(benchmark::State& state) {
    constexpr int count = 500;
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx("location / { root FOLDER; dav_methods PUT; }");
    const auto url = "https://localhost:" + std::to_string(server.port()) + '/';
    const auto file = platform.folder() / "letter";
    std::ofstream(file) << std::string(10'000, 'x');
    for (auto _ : state) {
        std::vector<QtOwned<IHttpQuery>> queries;
        int arrived = 0;
        for (int i = 0; i < count; ++i) {
            auto& query = *queries.emplace_back(platform->createHttpQuery());
            query.setUrl(url + std::to_string(i));
            query.setFinishedHandler([&](bool success) { arrived += success; });
            query.transferFile(file.string());
            if (!platform.runUntil([&] { return i - arrived < state.range(); }))
                return state.SkipWithError("failed");
        }
        platform.runUntil([&] { return arrived == count; });
    }
    state.SetItemsProcessed(state.iterations() * count);
}

BENCHMARK(bareWebSocket)->Arg(100)->Arg(1000)->Arg(64'000)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(clientWebSocket)->Arg(100)->Arg(1000)->Arg(64'000)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(download)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(smallUploads)->Arg(1)->Arg(100)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(idleLink)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
