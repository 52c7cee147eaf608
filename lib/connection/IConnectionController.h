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

// The owner's side of the backend link. Called on the main thread.
class IConnectionControllerDelegate {
public:
    virtual ~IConnectionControllerDelegate() = default;

    // An empty host and port 0 when no proxy lies between.
    virtual void onConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                             const std::wstring& proxyUser, const std::wstring& proxyPassword) = 0;
    virtual void onDisconnected(bool willReconnect, bool fatalError) = 0;
    virtual void onInterrupted() {}
    virtual void onResumed() {}
    virtual void onMessage(const Bytes& message) = 0;
    // The proxy, as "host:port", wants credentials. Nothing is tried again until the owner has supplied them
    // and starts or restarts the link.
    virtual void onProxyAuthenticationRequired(const std::string& proxy) = 0;
};

// Keeps one link to the backend alive for its owner. Messages are opaque. No call blocks: what it leads to is
// heard through the delegate and the completions.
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
        QuickViewSend,
        DeviceUpdateSend,
        ReprovisioningStart,
    };

    // Told whether the transport took the whole message. May be empty. A send that the controller's state
    // does not allow at all is dropped, and its completion with it.
    using Completion = std::function<void(bool)>;

    virtual void start(const std::string& url) = 0;
    // For good: a stopped link does not start again.
    virtual void stop() = 0;
    virtual void restart() = 0;
    // Whether somebody answered the last attempt with a no, in place of opening the link.
    virtual bool wasRefused() const { return false; }

    virtual void sendMessage(const Bytes& message, Completion completion) = 0;
    // Whether the last long message is still on its way.
    virtual bool isBehind() const { return false; }
    virtual void sendQuickViewUpdate(const Bytes& message, const std::string& text,
                                     Completion completion) = 0;
    virtual void sendDeviceUpdate(const std::string& text, Completion completion) = 0;
    virtual void startReprovisioning() = 0;

    virtual void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                     const std::wstring& password) = 0;
    virtual void setHeader(const std::string& name, const std::string& value) = 0;
    virtual void clearHeaders() = 0;

    // For the owner to call once the backend has accepted it.
    virtual void resetBackoff() = 0;
    virtual void backoffOnNextConnection();
    virtual std::string getStoredShadow() const;
    // Moves the link, at its next start, to another address; after repeated failures it falls back to the
    // second one.
    virtual void setSecondaryAndFallbackUrls(const std::string& secondary, const std::string& fallback) = 0;
    virtual void requestStart(std::int32_t seconds) = 0;
};

const char* toString(IConnectionController::State state);
const char* toString(IConnectionController::Event event);

// A controller over a WebSocket of the Qt platform.
std::unique_ptr<IConnectionController> createConnectionController(ILogger& logger, ITaskScheduler& scheduler,
                                                                  QtCorePlatform& platform,
                                                                  helper::ApplicationType type);

} // namespace common
