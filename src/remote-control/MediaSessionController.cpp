#include "remote-control/MediaSessionController.h"

#include <utility>

#include "common/ParseJson.h"
#include "remote-control/Messages.h"
#include "surroundings/Surroundings.h"

namespace rc {
namespace {

using namespace interprocess::ipcmessages;

constexpr auto displayName = "Veyradesk Remote Support";
// Only logs failures that the library could not handle itself.
constexpr int quietLogLevel = 4;
constexpr auto logInterval = std::chrono::minutes(1);
// Room for about ten thousand messages: a technician can type a long text at once.
constexpr std::size_t mostUnheardBytes = 16 << 20;
// The smallest size that is counted for a message.
constexpr std::size_t leastSize = 200;

const char* yesOrNo(bool value) {
    return value ? "Yes" : "No";
}

// Signalling messages contain keys and addresses, so the log only shows their type.
std::string describe(const std::string& signal) {
    rapidjson::Document document;
    std::string type = "unreadable";
    if (persistence::parseJson(signal, document) && document.IsObject()) {
        const auto member = document.FindMember("type");
        if (member != document.MemberEnd() && member->value.IsString()) type = member->value.GetString();
    }
    return type.substr(0, 20) + ", " + std::to_string(signal.size()) + " bytes";
}

} // namespace

MediaSessionController::MediaSessionController(std::unique_ptr<common::ITaskQueue> queue,
                                               IDataChannelHandler& dataChannel,
                                               std::shared_ptr<const qdmmedialib::ProxyInfo> proxy)
    : _queue(std::move(queue)),
      _dataChannel(dataChannel),
      _proxy(std::move(proxy)),
      _client(surroundings::createMediaLibrary()),
      _media(std::make_unique<MediaSession>()) {
    _client->setClientListener(this);
    _client->setLogLevel(quietLogLevel);
    _client->setLoggerListener(this);
    _media->setDelegate(this);
}

MediaSessionController::~MediaSessionController() {
    if (!isStopped()) stop();
    _queue->finish([] {}, true);
    _client->setClientListener(nullptr);
    _media = nullptr;
    _client->setLoggerListener(nullptr);
}

bool MediaSessionController::stop() {
    if (!Stoppable::stop()) {
        _logger.debug("MediaSessionController already stopped.");
        return false;
    }
    if (_media) _media->setDelegate(nullptr);
    return true;
}

void MediaSessionController::start(int maxWidth, int maxHeight,
                                   qdmmedialib::IVideoCaptureListener* pictures) {
    qdmmedialib::SessionFeatures features;
    features.blockPrivateIpAddresses = true;
    features.videoConstraint = {maxWidth, maxHeight, 0};
    features.sendPeriodicReports = true;
    features.hardwareVideoEncoding = false;
    features.hardwareVideoDecoding = false;
    features.dataBandwidthLimit = 60;
    features.iceCheckingTimeoutMs = 20000;

    _logger.debug("Starting Media Session");
    _logger.debug("Got proxy info? %s", yesOrNo(_proxy != nullptr));
    if (_proxy) _logger.debug("ProxyInfo is complete? %s", yesOrNo(_proxy->IsComplete()));
    sendToSession(MediaSessionCreating{});
    _media->setSession(_client->createSession(_media.get(), features, {},
                                              _proxy ? *_proxy : qdmmedialib::ProxyInfo(), displayName, 0));
    auto& session = *_media->session();
    session.setStartupTuning(10);
    session.start();
    session.setVideoCaptureListener(pictures);
    sendToSession(MediaSessionCreated{});
}

void MediaSessionController::pushMediaServerMessage(const std::string& json) {
    _media->logger().debug("pushMediaServerMessage: %s", describe(json).c_str());
    _media->pushMessage(json);
}

bool MediaSessionController::sendMessageOnDataChannel(const std::string& text) {
    auto* const session = _media->session();
    const bool isSent = session && session->sendDataChannelMessage(text.c_str());
    if (isSent) {
        _logger.trace("SendMessageOnDataChannel! message = %s", text.c_str());
    } else {
        _logger.debug("SendMessageOnDataChannel failed! message = %s", text.c_str());
    }
    return isSent;
}

void MediaSessionController::startLocalStream() {
    _logger.debug("Start local stream sending");
    if (auto* const session = _media->session()) session->startLocalStream(0, true);
}

void MediaSessionController::stopLocalStream() {
    _logger.debug("Stop local stream sending");
    if (auto* const session = _media->session()) session->stopLocalStream(0, false);
}

void MediaSessionController::setVideoCaptureListener(qdmmedialib::IVideoCaptureListener* pictures) {
    if (auto* const session = _media->session()) session->setVideoCaptureListener(pictures);
}

void MediaSessionController::setMaxResolution(int width, int height) {
    _media->logger().debug("Set max stream sending resolution: width: %d, height: %d", width, height);
    if (auto* const session = _media->session()) session->setMaxResolution(width, height);
}

bool MediaSessionController::setVideoBandwidthEstimate(int minKbps, int maxKbps) {
    _media->logger().debug("Set video bandwidth estimate in Kbps. Min: %d Max: %d", minKbps, maxKbps);
    auto* const session = _media->session();
    return session && session->setVideoBandwidthEstimate(minKbps, maxKbps);
}

bool MediaSessionController::setVideoMaxQuantization(int maxQp) {
    _media->logger().debug("Set video max quantization. Max: %d", maxQp);
    auto* const session = _media->session();
    return session && session->setVideoMaxQuantization(maxQp);
}

void MediaSessionController::setJingleLogLevel(int level) {
    _isLogLevelSet = true;
    _client->setLogLevel(level);
}

void MediaSessionController::post(std::function<void()> task) {
    if (isStopped()) return;
    const std::lock_guard lock(_mutex);
    _tasks.push_back(std::move(task));
    if (_tasks.size() == 1) pushNext();
}

void MediaSessionController::pushNext() {
    _queue->push([this] {
        std::function<void()> task;
        {
            const std::lock_guard lock(_mutex);
            task = std::move(_tasks.front());
            _tasks.pop_front();
            if (!_tasks.empty()) pushNext();
        }
        if (!isStopped()) task();
    });
}

void MediaSessionController::sendToSession(const IpcMessage& message) const {
    if (auto* const receiver = delegate()) receiver->sendIpcMessage(message);
}

void MediaSessionController::reportFailure(const std::string& message) const {
    sendToSession(FatalError{FatalError::Type::MediaSessionFailure, FatalError::Component::RemoteControl,
                             FatalError::RequiredAction::Restart, message});
}

void MediaSessionController::onConnected() {
    post([this] { _dataChannel.opened(); });
}

void MediaSessionController::onNetworkMessage(const char* json) {
    post([this, text = std::string(json)] {
        const auto description = describe(text);
        if (description.rfind("periodicReport", 0) != 0) {
            _logger.debug("onMediaMessage: %s", description.c_str());
        }
        sendToSession(MediaAnswer{text});
    });
}

void MediaSessionController::onDataChannelMessage(const char* text) {
    if (_unheardBytes > mostUnheardBytes) {
        logWarningRateLimited(_logger, logInterval, "The technician's page says more than can be heard");
        return;
    }
    std::string message(text);
    const auto size = leastSize + message.size();
    _unheardBytes += size;
    post([this, size, message = std::move(message)] {
        _unheardBytes -= size;
        _dataChannel.onMessage(message.c_str());
    });
}

void MediaSessionController::onSessionError(std::uint8_t, const char* message) {
    post([this, text = std::string(message)] {
        _dataChannel.closed();
        reportFailure(text);
    });
}

void MediaSessionController::onDisconnected() {
    _logger.info("media session disconnected");
    post([this] { _dataChannel.closed(); });
}

void MediaSessionController::onClosed() {
    _logger.info("media session closed");
    post([this] { _dataChannel.closed(); });
}

void MediaSessionController::onCallQualityChanged(std::uint8_t quality) {
    _logger.info("Media session call quality changed.");
    post([this, quality] {
        flatbuffers::FlatBufferBuilder builder;
        sendMessageOnDataChannel(
            finish(builder, datachannel::CreateCallQuality(builder, quality <= 3 ? quality : 0)));
    });
}

void MediaSessionController::onError(std::uint8_t code, const char* message) {
    _logger.error("medialib error: '%s', %d", message, code);
    post([this, text = std::string(message)] { reportFailure(text); });
}

void MediaSessionController::error(const char* message) {
    if (_isLogLevelSet) {
        _logger.error("%s", message);
    } else {
        logErrorRateLimited(_logger, logInterval, "%s", message);
    }
}

void MediaSessionController::trace(const char* message) {
    _logger.trace("%s", message);
}

void MediaSessionController::info(const char* message) {
    _logger.info("%s", message);
}

void MediaSessionController::warning(const char* message) {
    if (_isLogLevelSet) {
        _logger.warning("%s", message);
    } else {
        logWarningRateLimited(_logger, logInterval, "%s", message);
    }
}

} // namespace rc
