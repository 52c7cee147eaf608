#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/events/Delegate.h"
#include "system/ApplicationType.h"

class QtCorePlatform;

namespace common {

using Bytes = std::vector<std::uint8_t>;

class ILogger;
class ITaskScheduler;

// Gets the events of the link to the servers. Called on the main thread.
class IConnectionControllerDelegate {
public:
    virtual ~IConnectionControllerDelegate() = default;

    // Without a proxy, the host is empty and the port is 0.
    virtual void onConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                             const std::wstring& proxyUser, const std::wstring& proxyPassword) = 0;
    virtual void onDisconnected(bool willReconnect) = 0;
    virtual void onMessage(const Bytes& message) = 0;
    // The proxy, as "host:port", wants a password. There is no new attempt until the owner has set one and
    // starts or restarts the link.
    virtual void onProxyAuthenticationRequired(const std::string& proxy) = 0;
};

// Keeps one link to the servers open for its owner. No call blocks: results come through the delegate and the
// completions.
class IConnectionController : public Delegate<IConnectionControllerDelegate> {
public:
    enum class State { Disconnected, Connecting, Connected, Disconnecting, Restarting, Stopping, Stopped };
    enum class Event {
        Start,
        Stop,
        Restart,
        Connected,
        Disconnected,
        MessageReceive,
        MessageSend,
    };

    // Gets true when the whole message was taken. May be empty. When the link can't send in its present
    // state, the message is dropped and the completion is never called.
    using Completion = std::function<void(bool)>;

    virtual void start(const std::string& url) = 0;
    // A stopped link can't be started again.
    virtual void stop() = 0;
    virtual void restart() = 0;
    // Whether a server or a proxy refused the last attempt.
    virtual bool wasRefused() const { return false; }

    virtual void sendMessage(const Bytes& message, Completion completion) = 0;
    // Whether the last long message is still on its way.
    virtual bool isBehind() const { return false; }

    virtual void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                     const std::wstring& password) = 0;
    virtual void setHeader(const std::string& name, const std::string& value) = 0;

    // The owner calls this when the servers have accepted the link.
    virtual void resetBackoff() = 0;
    // The next start uses the second address. After repeated failures the link uses the fallback address.
    virtual void setSecondaryAndFallbackUrls(const std::string& secondary, const std::string& fallback) = 0;
    virtual void requestStart(std::int32_t seconds) = 0;
};

const char* toString(IConnectionController::State state);
const char* toString(IConnectionController::Event event);

// Makes a controller that uses a WebSocket of the Qt platform.
std::unique_ptr<IConnectionController> createConnectionController(ILogger& logger, ITaskScheduler& scheduler,
                                                                  QtCorePlatform& platform,
                                                                  helper::ApplicationType type);

} // namespace common
