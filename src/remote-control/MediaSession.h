#pragma once

#include <atomic>
#include <cstdint>

#include "common/events/Delegate.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "qdmmedialib.h"

namespace rc {

// The events of a media session. Called on threads of the media library.
class IMediaSessionMessageHandler {
public:
    virtual ~IMediaSessionMessageHandler() = default;

    virtual void onConnected() = 0;
    // Sends a message to the technician through the servers.
    virtual void onNetworkMessage(const char* json) = 0;
    virtual void onDataChannelMessage(const char* text) = 0;
    virtual void onSessionError(std::uint8_t code, const char* message) = 0;
    virtual void onDisconnected() = 0;
    virtual void onClosed() = 0;
    virtual void onCallQualityChanged(std::uint8_t quality) = 0;
};

// The client's side of a session of the media library. Reports its events as telemetry, and passes the
// important ones to the delegate.
class MediaSession final : public qdmmedialib::IMediaSessionListener,
                           public qdmmedialib::INetwork,
                           public qdmmedialib::IEndpointMessageListener,
                           public common::Delegate<IMediaSessionMessageHandler> {
public:
    ~MediaSession() override;

    // Takes ownership of the session, and destroys the former one.
    void setSession(qdmmedialib::IMediaSession* session);
    // Null before the first session.
    qdmmedialib::IMediaSession* session() const { return _session; }
    // Drops the message while the library does not listen.
    void pushMessage(const std::string& json);
    common::ILogger& logger() { return _logger; }

    // qdmmedialib::INetwork
    void send(const char* json) override;
    void setListener(qdmmedialib::INetworkListener* listener) override { _network = listener; }

private:
    // qdmmedialib::IMediaSessionListener
    void onError(std::uint8_t code, const char* message) override;
    void onConnected() override;
    void onDisconnected() override;
    void onClosed() override;
    void onDataChannelConnected() override;
    void onDataChannelClosed() override;
    void onStream(const char* label) override;
    void onPeerDisconnected(const char* peer) override;
    void onCallQuality(std::uint8_t quality) override;

    // qdmmedialib::IEndpointMessageListener
    void onMessage(const char* text) override;

    common::Logger _logger{"MediaSession"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    qdmmedialib::IMediaSession* _session = nullptr;
    std::atomic<qdmmedialib::INetworkListener*> _network = nullptr;
    std::atomic<bool> _isConnected = false;
};

} // namespace rc
