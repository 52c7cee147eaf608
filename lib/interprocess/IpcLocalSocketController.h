#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "common/logging/ILogger.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/HostPriorities.h"
#include "interprocess/IIpcController.h"
#include "qt-platform/IIpcQtSocketPlugin.h"

namespace interprocess {

// The links over local sockets. Each process listens under the name of its kind. HostPriorities.h tells which
// of two processes connects to the other.
//
// The sockets call on the Qt thread. There, this class only greets the other process and pushes tasks.
// Everything else happens on the main thread.
class IpcLocalSocketController final : public IIpcController {
public:
    enum class ConnectMode { Accept, Connect, NoLink };

    IpcLocalSocketController(const std::string& applicationName, const std::string& installationId,
                             common::ITaskScheduler& scheduler, IIpcQtSocketPlugin* qt,
                             std::unique_ptr<common::ILogger> logger,
                             helper::ApplicationType guest = helper::ApplicationType::None);
    ~IpcLocalSocketController() override;

    // IIpcController
    bool start() override;
    bool send(const helper::ApplicationType& to, const std::string& json) override;
    void connectToService(const std::string& name) override;
    void disconnectApplication(const helper::ApplicationType& application, bool now) override;
    bool sendSync(const helper::ApplicationType& to, const std::string& json) override;
    void disable() override;

    // Stoppable
    bool stop() override;

private:
    using Kind = helper::ApplicationType;
    using Clock = std::chrono::steady_clock;
    using Level = common::ILogger::Level;

    // What passes between this process and those of one other kind.
    struct Peer {
        std::shared_ptr<IIpcLocalSocket> socket;
        // Tasks name a socket by its number, since it may be gone when they run.
        int socketNumber = 0;
        // Both processes know each other's names.
        bool isLinked = false;
        // The loop is making the link, or sending what waits.
        bool isWanted = false;
        // This process has sent it something, or has asked for it.
        bool isKnown = false;
        bool isWatched = false;
        int checksSinceLoss = 0;
        std::deque<std::string> waiting;
        std::size_t waitingBytes = 0;
        Clock::time_point wantedSince;
        Clock::time_point nextAttempt;
    };

    ConnectMode howToConnect(Kind peer) const;
    std::string endpointName(Kind kind) const;

    void hostServer();
    void createSocketTo(Kind kind);
    void setHandlers(IIpcLocalSocket& socket, int number);
    void onHello(Kind kind, int number);
    void onLinked(Kind kind);
    void onDisconnected(Kind kind, int number);

    // The peer, which counts as known from now on.
    Peer& addressed(Kind kind);
    // False when there is no link: the message has to wait.
    static bool write(const Peer& peer, const std::string& json);
    void sendWaiting(Peer& peer, Level level);
    // What the other process had not received at its end waits for the next one of its kind.
    static void takeBack(Kind kind, Peer& peer);

    // Lets the loop run until there is a link and nothing waits.
    void want(Kind kind);
    bool runLoop();
    void connect(Kind kind, Peer& peer, Level level);
    // Tells the observers that the link is missing, unless it comes back within some seconds.
    void watch(Kind kind);
    bool checkLink(Kind kind);

    void push(std::function<void()> task);
    void logMessage(Level level, std::initializer_list<std::string_view> event,
                    const std::string& json) const;

    // Kinds that are not listed get no link.
    const HostPriorities _appHostPriorities;
    const std::string _name;
    const std::string _installationId;
    IIpcQtSocketPlugin* const _qt;
    const std::unique_ptr<common::ILogger> _logger;
    const std::unique_ptr<common::ITaskQueue> _queue;

    QtOwned<IIpcLocalServer> _server;
    std::atomic<int> _lastSocketNumber = 0;
    // Connections whose process has not said its name yet.
    std::map<int, std::shared_ptr<IIpcLocalSocket>> _strangers;
    std::map<Kind, Peer> _peers;
    bool _isDisabled = false;

    bool _isLoopRunning = false;
    bool _reportedNoProgress = false;
    bool _reportedUnsent = false;
    Clock::time_point _lastProgress;
};

} // namespace interprocess
