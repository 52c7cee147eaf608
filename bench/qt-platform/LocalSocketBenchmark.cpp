// Measures texts over the client's own sockets, compared with two plain QLocalSockets with a QDataStream.
// Both pairs are used from the main thread and live on a Qt thread.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <QDataStream>
#include <QLocalServer>
#include <QLocalSocket>

#include "ProcessFigures.h"
#include "qt-platform/MainThread.h"
#include "support/TestPlatform.h"

namespace {

using Clock = std::chrono::steady_clock;

QtCorePlatform& platform() {
    static TestPlatform platform;
    return *platform;
}

class Counter {
public:
    void add() {
        const std::lock_guard lock(_mutex);
        ++_count;
        _changed.notify_one();
    }
    void waitFor(std::size_t count) {
        std::unique_lock lock(_mutex);
        _changed.wait(lock, [&] { return _count >= count; });
        _count -= count;
    }

private:
    std::mutex _mutex;
    std::condition_variable _changed;
    std::size_t _count = 0;
};

class BarePair {
public:
    explicit BarePair(std::string text) : _text(std::move(text)) {
        platform();
        _context.moveToThread(&_thread);
        _thread.start();
        run([this] {
            _server = new QLocalServer(&_context);
            _client = new QLocalSocket(&_context);
            _server->listen(QString::fromLocal8Bit(std::getenv("MACHINE_DIR")) + "/bare");
            QObject::connect(_server, &QLocalServer::newConnection, &_context, [this] {
                auto* const accepted = _server->nextPendingConnection();
                QObject::connect(accepted, &QLocalSocket::disconnected, accepted, &QObject::deleteLater);
                QObject::connect(accepted, &QLocalSocket::readyRead, &_context,
                                 [this, accepted] { read(*accepted); });
                _connected.add();
            });
            _client->connectToServer(_server->fullServerName());
        });
        _connected.waitFor(1);
    }
    ~BarePair() {
        run([this] {
            delete _client;
            delete _server;
        });
        _thread.requestStop();
        _thread.waitForStopped();
    }

    void send() {
        run([this, text = QString::fromStdString(_text)] {
            QDataStream stream(_client);
            stream << text;
            _client->flush();
        });
    }
    void waitFor(std::size_t count) { _arrived.waitFor(count); }
    void reconnect() {
        run([this] {
            delete _client;
            _client = new QLocalSocket(&_context);
            _client->connectToServer(_server->fullServerName());
            QDataStream stream(_client);
            stream << QString::fromStdString(_text);
        });
        waitFor(1);
    }

private:
    void read(QLocalSocket& socket) {
        _received += socket.readAll();
        const auto size = static_cast<int>(sizeof(quint32) + _text.size() * sizeof(QChar));
        QDataStream stream(_received);
        QString text;
        for (auto left = _received.size(); left >= size; left -= size) {
            stream >> text;
            benchmark::DoNotOptimize(text.toStdString());
            _arrived.add();
        }
        _received.remove(0, _received.size() / size * size);
    }
    void run(std::function<void()> work) {
        QMetaObject::invokeMethod(&_context, std::move(work), Qt::QueuedConnection);
    }

    const std::string _text;
    MainThread _thread;
    QObject _context;
    QLocalServer* _server = nullptr;
    QLocalSocket* _client = nullptr;
    QByteArray _received;
    Counter _connected;
    Counter _arrived;
};

class IpcPair {
public:
    explicit IpcPair(const std::string& text)
        : _text(text),
          _server(platform().createIpcLocalServer("benchmark", [this](QtOwned<IIpcLocalSocket> socket) {
              socket->setTargetHandler([this](auto&&...) { _connected.add(); });
              socket->setMessageHandler([this](auto&&...) { _arrived.add(); });
              socket->setDisconnectedHandler([this](auto&&...) { _disconnected.add(); });
              _accepted = std::move(socket);
          })) {
        connect();
    }
    ~IpcPair() {
        _client.reset();
        _server.reset();
    }

    void send() { _client->writeData(_text, false); }
    void waitFor(std::size_t count) { _arrived.waitFor(count); }
    void reconnect() {
        _client.reset();
        _disconnected.waitFor(1);
        connect();
    }

private:
    void connect() {
        _client = platform().createIpcLocalSocket(
            "benchmark", "Server", [](IIpcLocalSocket* socket, auto&&...) { socket->writeData("Client"); });
        _connected.waitFor(1);
    }

    const std::string _text;
    Counter _connected;
    Counter _disconnected;
    Counter _arrived;
    QtOwned<IIpcLocalSocket> _accepted;
    QtOwned<IIpcLocalServer> _server;
    QtOwned<IIpcLocalSocket> _client;
};

template <typename Pair>
void messagesOf1KB(benchmark::State& state) {
    constexpr std::size_t count = 10'000;
    Pair pair(std::string(1024, 'x'));
    for (auto _ : state) {
        for (std::size_t i = 0; i < count; ++i) pair.send();
        pair.waitFor(count);
    }
    state.counters["messages/s"] =
        benchmark::Counter(static_cast<double>(count * state.iterations()), benchmark::Counter::kIsRate);
}

// The time from the call to the arrival, with one message at a time.
template <typename Pair>
void delayOf1KB(benchmark::State& state) {
    Pair pair(std::string(1024, 'x'));
    std::vector<double> delays;
    for (auto _ : state) {
        const auto start = Clock::now();
        pair.send();
        pair.waitFor(1);
        delays.push_back(std::chrono::duration<double, std::micro>(Clock::now() - start).count());
    }
    const auto percentile99 = delays.begin() + static_cast<std::ptrdiff_t>(delays.size() * 99 / 100);
    std::nth_element(delays.begin(), percentile99, delays.end());
    state.counters["p99_us"] = *percentile99;
}

template <typename Pair>
void textOf16MB(benchmark::State& state) {
    Pair pair(std::string(16 * 1024 * 1024, 'x'));
    for (auto _ : state) {
        pair.send();
        pair.waitFor(1);
    }
}

template <typename Pair>
void reconnects(benchmark::State& state) {
    Pair pair("x");
    for (int i = 0; i < 100; ++i) pair.reconnect();
    const auto before = belongingsOf();
    for (auto _ : state) pair.reconnect();
    const auto after = belongingsOf();
    state.counters["more_MB"] = after.megabytes - before.megabytes;
    state.counters["more_files"] = after.files - before.files;
}

#define BOTH(function, iterations, unit)                                                       \
    BENCHMARK_TEMPLATE(function, BarePair)->Iterations(iterations)->Unit(unit)->UseRealTime(); \
    BENCHMARK_TEMPLATE(function, IpcPair)->Iterations(iterations)->Unit(unit)->UseRealTime()

BOTH(messagesOf1KB, 5, benchmark::kMillisecond);
BOTH(delayOf1KB, 10'000, benchmark::kMicrosecond);
BOTH(textOf16MB, 5, benchmark::kMillisecond);
BOTH(reconnects, 1000, benchmark::kMicrosecond);

} // namespace
