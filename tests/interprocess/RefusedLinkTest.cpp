// Links that the other side closes at once. The main process does this with the windows of a user whom it
// does not serve.

#include <catch2/catch.hpp>
#include <chrono>
#include <thread>

#include "common/logging/Logger.h"
#include "interprocess/IpcLocalSocketController.h"
#include "support/ManualTaskQueue.h"

using namespace std::chrono_literals;

namespace {

struct FakeSocket final : IIpcLocalSocket {
    void connectSocket() override {
        ++attempts;
        isOpen = true;
        onConnected(this, "Attended");
    }
    bool isWritable() const override { return isOpen; }
    bool isConnected() const override { return isOpen; }
    bool isEnabled() const override { return true; }
    bool isPending() const override { return false; }
    bool writeData(const std::string& message) override { return writeData(message, true); }
    // The first message is when Qt notices that the other side has closed the link.
    bool writeData(const std::string& message, bool) override {
        written.push_back(message);
        if (isRefused) {
            isOpen = false;
            onDisconnected(this, "Attended");
        }
        return true;
    }
    std::deque<std::string> takeUnwritten() override { return {}; }
    void setMessageHandler(MessageHandler) override {}
    void setTargetHandler(EventHandler handler) override { onHello = std::move(handler); }
    void setDisconnectedHandler(EventHandler handler) override { onDisconnected = std::move(handler); }
    void setErrorHandler(EventHandler) override {}
    void clearHandlers() override {}
    void disable() override {}
    std::string socketName() const override { return {}; }
    std::string target() const override { return "Attended"; }
    void requestDelete() override {}

    EventHandler onConnected, onDisconnected, onHello;
    std::vector<std::string> written;
    bool isRefused = true;
    bool isOpen = false;
    int attempts = 0;
};

struct FakePlugin final : IIpcQtSocketPlugin {
    void initThread(QThread*) override {}
    QtOwned<IIpcLocalSocket> createIpcLocalSocket(const std::string&, const std::string& target,
                                                  IIpcLocalSocket::EventHandler handler) const override {
        auto& socket = target == "Attended" ? service : others;
        socket.onConnected = std::move(handler);
        return {&socket, [](IIpcLocalSocket*) {}};
    }
    QtOwned<IIpcLocalServer> createIpcLocalServer(
        const std::string&, IIpcLocalServer::NewConnectionHandler handler) const override {
        onConnection = std::move(handler);
        return {};
    }

    mutable FakeSocket service, others;
    mutable IIpcLocalServer::NewConnectionHandler onConnection;
};

} // namespace

TEST_CASE("A process that is refused during its first message connects again") {
    FakePlugin plugin;
    ManualScheduler scheduler;
    interprocess::IpcLocalSocketController links("AttendedUi", "test", scheduler, &plugin,
                                                 std::make_unique<common::Logger>("Links"));
    links.start();
    plugin.service.connectSocket();
    scheduler.queue->settle();

    plugin.service.isRefused = false;
    for (const auto end = std::chrono::steady_clock::now() + 20s;
         plugin.service.attempts < 2 && std::chrono::steady_clock::now() < end;) {
        std::this_thread::sleep_for(10ms);
        scheduler.queue->advance(200);
    }
    REQUIRE(plugin.service.attempts == 2);
    scheduler.queue->settle();
    CHECK(links.sendSync(helper::ApplicationType::Attended, "hello"));
}

TEST_CASE("Messages for windows that have ended never reach the next windows, which may be another user's") {
    FakePlugin plugin;
    ManualScheduler scheduler;
    interprocess::IpcLocalSocketController links("Attended", "test", scheduler, &plugin,
                                                 std::make_unique<common::Logger>("Links"));
    links.start();
    FakeSocket former, next;
    for (auto* const windows : {&former, &next}) {
        windows->isRefused = false;
        windows->isOpen = true;
        plugin.onConnection({windows, [](IIpcLocalSocket*) {}});
        windows->onHello(windows, "AttendedUi");
        scheduler.queue->settle();
        links.send(helper::ApplicationType::AttendedUi, "for these");
        // The windows have ended, but this process has not noticed it yet.
        windows->isOpen = false;
        links.send(helper::ApplicationType::AttendedUi, "too late");
        windows->onDisconnected(windows, "AttendedUi");
        scheduler.queue->settle();
    }
    CHECK(next.written == std::vector<std::string>{"for these"});
}
