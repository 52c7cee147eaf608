#include "remote-control/MediaSession.h"

#include <string_view>
#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"

namespace rc {
namespace {

namespace names = common::metrics::names;
namespace tags = common::metrics::tags;

constexpr std::string_view stuck = "Ice connection failed. (stuck in checking state)";
const std::string version = common::clientVersion;

} // namespace

MediaSession::~MediaSession() {
    _logger.info("Delete media session object.");
    setSession(nullptr);
    setDelegate(nullptr);
}

void MediaSession::setSession(qdmmedialib::IMediaSession* session) {
    if (auto* const former = std::exchange(_session, session)) {
        former->setVideoCaptureListener(nullptr);
        former->setListener(nullptr);
        former->setEndpointMessageListener(nullptr);
        if (_isConnected.exchange(false)) former->disconnect();
        former->release();
    }
    if (!session) return;
    session->setListener(this);
    session->setNetwork(this);
    session->setEndpointMessageListener(this);
}

void MediaSession::pushMessage(const std::string& json) {
    if (auto* const network = _network.load()) network->pushMessage(json.c_str());
}

void MediaSession::send(const char* json) {
    if (auto* const handler = delegate()) handler->onNetworkMessage(json);
}

void MediaSession::onError(std::uint8_t code, const char* message) {
    _logger.error("session error: error code: %d. message: %s", code, message);
    if (code != qdmmedialib::fatalSessionError) return;
    if (std::string_view(message).find(stuck) != std::string_view::npos) {
        _metrics.reportError({tags::healthMediaIceConnectionStuck,
                              {{names::version, version}, {"message", std::string(message)}}});
    }
    _isConnected = false;
    if (auto* const handler = delegate()) handler->onSessionError(code, message);
}

// This does not start the stream: the customer decides when the screen is visible.
void MediaSession::onConnected() {
    _logger.info("Media session connected to streaming server");
    _isConnected = true;
    if (auto* const handler = delegate()) handler->onConnected();
}

void MediaSession::onDisconnected() {
    _logger.info("session disconnected");
    _isConnected = false;
    if (auto* const handler = delegate()) handler->onDisconnected();
}

void MediaSession::onClosed() {
    _logger.info("session closed");
    _isConnected = false;
    if (auto* const handler = delegate()) handler->onClosed();
}

void MediaSession::onDataChannelConnected() {
    _metrics.report({tags::healthDataChannelConnected, {{names::version, version}}});
}

void MediaSession::onDataChannelClosed() {
    _logger.info("data channel closed");
}

void MediaSession::onStream(const char* label) {
    _metrics.report(
        {tags::healthMediaStreamArrived, {{"label", std::string(label)}, {names::version, version}}});
}

void MediaSession::onPeerDisconnected(const char*) {
    _logger.info("peer disconnected");
}

void MediaSession::onCallQuality(std::uint8_t quality) {
    if (auto* const handler = delegate()) handler->onCallQualityChanged(quality);
}

void MediaSession::onMessage(const char* text) {
    if (auto* const handler = delegate()) handler->onDataChannelMessage(text);
}

} // namespace rc
