#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "common/events/Stoppable.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/IpcMessage.h"
#include "qdmmedialib.h"
#include "remote-control/MediaSession.h"

namespace rc {

// Receives the events of the data channel, on the main thread.
class IDataChannelHandler {
public:
    virtual ~IDataChannelHandler() = default;

    virtual void opened() = 0;
    virtual void closed() = 0;
    virtual void onMessage(const char* text) = 0;
};

class MediaSessionControllerDelegate {
public:
    virtual ~MediaSessionControllerDelegate() = default;
    // Sends a message to the session of this remote control.
    virtual void sendIpcMessage(const interprocess::ipcmessages::IpcMessage& message) = 0;
};

// Owns the media library's client, and its session with the customer's screen and the data channel. Events
// from the library's threads become tasks on the main thread.
class MediaSessionController final : public common::Stoppable,
                                     public common::Delegate<MediaSessionControllerDelegate>,
                                     private qdmmedialib::IZizovIzovevIdiListener,
                                     private qdmmedialib::ILoggerListener,
                                     private IMediaSessionMessageHandler {
public:
    // The proxy may be missing.
    MediaSessionController(std::unique_ptr<common::ITaskQueue> queue, IDataChannelHandler& dataChannel,
                           std::shared_ptr<const qdmmedialib::ProxyInfo> proxy);
    ~MediaSessionController() override;

    // Connects when the technician's page sends an offer. The listener provides pictures when the stream is
    // started.
    void start(int maxWidth, int maxHeight, qdmmedialib::IVideoCaptureListener* pictures);
    // After this, events of the library are ignored.
    bool stop() override;

    void pushMediaServerMessage(const std::string& json);
    bool sendMessageOnDataChannel(const std::string& text);
    void startLocalStream();
    void stopLocalStream();
    void setVideoCaptureListener(qdmmedialib::IVideoCaptureListener* pictures);
    void setMaxResolution(int width, int height);
    bool setVideoBandwidthEstimate(int minKbps, int maxKbps);
    bool setVideoMaxQuantization(int maxQp);
    void setJingleLogLevel(int level);

    // Can also be called to simulate an error.
    void onSessionError(std::uint8_t code, const char* message) override;

private:
    struct Releaser {
        void operator()(qdmmedialib::IZizovIzovevIdi* client) const { client->release(); }
    };

    // IMediaSessionMessageHandler
    void onConnected() override;
    void onNetworkMessage(const char* json) override;
    void onDataChannelMessage(const char* text) override;
    void onDisconnected() override;
    void onClosed() override;
    void onCallQualityChanged(std::uint8_t quality) override;

    // qdmmedialib::IZizovIzovevIdiListener
    void onError(std::uint8_t code, const char* message) override;

    // qdmmedialib::ILoggerListener
    void error(const char* message) override;
    void trace(const char* message) override;
    void info(const char* message) override;
    void warning(const char* message) override;

    // Runs one task after the other, with other tasks in between. So many messages of a technician can't
    // block the customer's actions.
    void post(std::function<void()> task);
    void pushNext();
    void sendToSession(const interprocess::ipcmessages::IpcMessage& message) const;
    void reportFailure(const std::string& message) const;

    common::Logger _logger{"MediaSessionController"};
    const std::unique_ptr<common::ITaskQueue> _queue;
    IDataChannelHandler& _dataChannel;
    const std::shared_ptr<const qdmmedialib::ProxyInfo> _proxy;
    std::mutex _mutex;
    std::deque<std::function<void()>> _tasks;
    std::atomic<std::size_t> _unheardBytes = 0;
    // Before the log level is set, the number of log lines from the library is limited.
    std::atomic<bool> _isLogLevelSet = false;
    const std::unique_ptr<qdmmedialib::IZizovIzovevIdi, Releaser> _client;
    std::unique_ptr<MediaSession> _media;
};

} // namespace rc
