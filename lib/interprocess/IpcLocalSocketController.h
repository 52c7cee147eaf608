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

// The links over local sockets. Each process listens under the name of its kind; of two kinds, the one with
// the lower host priority is connected to by the other.
//
// The sockets call from the Qt thread. Those calls greet the other side and push tasks; everything else
// happens on the main thread.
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
    // The callback is never called: the observers hear of the link.
    void connectToService(const std::string& name, ConnectedCallback done) override;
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
        // Both sides know each other.
        bool isLinked = false;
        // The loop works on a link, or on what is waiting.
        bool isWanted = false;
        // Somebody in this process sends to it or has asked for it.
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

    // One that somebody in this process sends to or asks for.
    Peer& addressed(Kind kind);
    // False when there is no link: the message has to wait.
    static bool write(const Peer& peer, const std::string& json);
    void sendWaiting(Peer& peer, Level level);
    // What the process at the other end did not live to get is for the next one.
    static void takeBack(Kind kind, Peer& peer);

    // Has the loop work on a link until there is one and nothing waits for it. The loop runs only for that.
    void want(Kind kind);
    bool runLoop();
    void connect(Kind kind, Peer& peer, Level level);
    // Has the observers told that the link is missing, unless it comes back first.
    void watch(Kind kind);
    bool checkLink(Kind kind);

    void push(std::function<void()> task);
    void logMessage(Level level, std::initializer_list<std::string_view> event,
                    const std::string& json) const;

    // Kinds that are not listed take no part.
    const HostPriorities _appHostPriorities;
    const std::string _name;
    const std::string _installationId;
    IIpcQtSocketPlugin* const _qt;
    const std::unique_ptr<common::ILogger> _logger;
    const std::unique_ptr<common::ITaskQueue> _queue;

    QtOwned<IIpcLocalServer> _server;
    std::atomic<int> _lastSocketNumber = 0;
    // Accepted, but they have not said who they are.
    std::map<int, std::shared_ptr<IIpcLocalSocket>> _strangers;
    std::map<Kind, Peer> _peers;
    bool _isDisabled = false;

    bool _isLoopRunning = false;
    bool _reportedNoProgress = false;
    bool _reportedUnsent = false;
    Clock::time_point _lastProgress;
};

} // namespace interprocess
