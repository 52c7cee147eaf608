#include "remote-control/RCApplication.h"

#include <cstdlib>
#include <cstring>
#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "remote-control/InputReach.h"
#include "remote-control/ScreenCapturerFactory.h"
#include "screen/runtime/LogWriter.h"
#include "surroundings/Surroundings.h"

namespace rc {
namespace {

using namespace interprocess::ipcmessages;
namespace tags = common::metrics::tags;

constexpr int windowsComputer = 1;

common::metrics::Metric event(const char* tag) {
    return {tag, {{common::metrics::names::version, std::string(common::clientVersion)}}};
}

// The right that a message of the technician's page needs. An unknown message needs the highest one.
std::optional<consent::Right> rightFor(datachannel::InboundPayload type) {
    switch (type) {
        case datachannel::InboundPayload::SelectMonitor:
        case datachannel::InboundPayload::DataChannelTestPong:
            return {};
        default:
            return consent::Right::Control;
    }
}

} // namespace

RCApplication::RCApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                             const consent::TechnicianRights& rights)
    : IRCApplication(params),
      _scheduler(scheduler),
      _host(static_cast<helper::ApplicationType>(params.getInt(param::ApplicationType, 0))),
      _queue(scheduler.createTaskQueue("RcApplication")),
      _channelQueue(scheduler.createTaskQueue("DataChannel")),
      _capturers(*this, params, *_queue, _logger, _metrics,
                 [&params](bool useFallback, const auto& onError) {
                     return ScreenCapturerFactory::create(params, onError, useFallback);
                 }),
      _rights(rights),
      _watch(*this, *_channelQueue, _logger, _metrics) {
    addMessages();
}

RCApplication::~RCApplication() {
    _channelQueue->finish([] {}, true);
    _queue->finish([] {}, true);
    _media = nullptr;
    _capturers.end();
}

bool RCApplication::start() {
    _logger.info("initialized");
    _rightsChanges = _rights.onChange([this] { applyRights(); });
    return true;
}

void RCApplication::quit() {
    _logger.info("RC application quit called");
    if (std::exchange(_isQuitting, true)) return;
    _rightsChanges.disconnect();
    _channelQueue->finish([] {}, true);
    if (_media) _media->stop();
    if (auto* const capturer = _capturers.capturer()) capturer->stopCapturing();
    _queue->finish(
        [this] {
            _media = nullptr;
            _capturers.end();
            _input = nullptr;
            _whiteboard = nullptr;
            _control = nullptr;
            _logger.info("rc over and out");
        },
        true);
}

// -- The session

void RCApplication::onIpcMessage(const std::string& json) {
    if (!_isQuitting) _messages.handle(helper::ApplicationType::Attended, json, _logger);
}

void RCApplication::addMessages() {
    constexpr auto session = helper::ApplicationType::Attended;
    _messages.on<QuitRequest>(session, [this](const auto&) { quit(); });
    _messages.on<StopRemoteControl>(session, [this](const auto&) { quit(); });
    _messages.on<InputFailStateRequest>(session, [this](const auto&) { checkInputFailure(); });
    _messages.on<ConsoleStateChangedRequest>(session,
                                             [this](const auto& request) { onConsoleState(request.state); });
    _messages.on<DiagCommand>(session, [this](const auto& command) { onDiagnostics(command); });
    _messages.on<ProxyInfo>(session, [this](const ProxyInfo& proxy) {
        _logger.info("ProxyInfo received from the Service");
        _proxy = std::make_shared<qdmmedialib::ProxyInfo>(
            proxy.address.data(), proxy.address.size(), proxy.port, proxy.user.data(), proxy.user.size(),
            proxy.password.data(), proxy.password.size(), qdmmedialib::ProxyType::Http);
    });
    _messages.on<StartRemoteControlRequest>(session, [this](const auto&) {
        _logger.info("Start remote control request received.");
        _queue->push([this] { startRemoteControl(); });
    });
    _messages.on<ForcePasteRequest>(session, [this](const auto&) {
        _logger.debug("Force paste request received");
        if (_input && _rights.may(Right::Control)) _input->forcePaste();
        // The technician's next keys wait for this ping.
        sendPing();
    });
    _messages.on<MediaOffer>(session, [this](const auto& offer) { onMediaOffer(offer.message); });
    _messages.on<VideoBandwidthEstimateRequest>(session, [this](const auto& request) {
        if (_media) _media->setVideoBandwidthEstimate(request.minKbps, request.maxKbps);
    });
    _messages.on<VideoMaxQuantizationRequest>(session, [this](const auto& request) {
        if (_media) _media->setVideoMaxQuantization(request.maxQp);
    });
    // The client can't blank the screen.
    _messages.on<ScreenBlankingCommand>(session,
                                        [this](const auto&) { sendIpcMessage(ScreenBlankingResult{false}); });
}

void RCApplication::sendIpcMessage(const IpcMessage& message) {
    if (auto* const session = delegate()) {
        session->sendMessage(helper::ApplicationType::RemoteControl, _host,
                             persistence::json_serialize(message));
    }
}

void RCApplication::reportError(FatalError::Type type, FatalError::RequiredAction action,
                                const char* message) {
    sendIpcMessage(FatalError{type, FatalError::Component::RemoteControl, action, message});
}

void RCApplication::startRemoteControl() {
    _metrics.report(event(tags::healthRcStarting));
    _media = nullptr;
    if (build()) {
        sendIpcMessage(StartRemoteControlResponse{StartRemoteControlResponse::Result::Success});
    } else {
        reportError(FatalError::Type::InitFailed, FatalError::RequiredAction::Restart,
                    "Fatal error while starting remote control!");
    }
}

bool RCApplication::build() {
    _control = nullptr;
    _control = std::make_unique<UIController>([this] { quit(); });
    if (!_control->init()) return false;
    _control->setDelegate(&_capturers);
    _input = nullptr;
    _input = std::make_unique<UserInputApplier>(_scheduler.createTaskQueue("UserInput"),
                                                surroundings::createInputServer());
    _input->setDelegate(this);
    if (!_input->init(windowsComputer, 0)) return false;

    // The media session starts when the capturer is ready.
    _capturers.start();
    return true;
}

void RCApplication::buildMedia(IScreenCapturer& capturer) {
    _media = std::make_unique<MediaSessionController>(_scheduler.createTaskQueue("MediaSession"),
                                                      static_cast<IDataChannelHandler&>(*this), _proxy);
    if (const int level = _params.getInt(param::JingleLogLevel, -1); level >= 0)
        _media->setJingleLogLevel(level);
    _media->setDelegate(this);
    const auto [left, top, right, bottom] = maximumResolution();
    _media->start(right - left, bottom - top, &capturer);
    if (!_pendingOffer.empty()) _media->pushMediaServerMessage(std::exchange(_pendingOffer, {}));

    _whiteboard = nullptr;
    _whiteboard = std::make_unique<Whiteboard>();
    if (!_whiteboard->init()) _logger.error("Whiteboard initialization failed");
    setStreaming(false);
    applyRights();
}

void RCApplication::onMediaOffer(const std::string& message) {
    if (_media) {
        _media->pushMediaServerMessage(message);
    } else {
        _pendingOffer = message;
    }
}

void RCApplication::onConsoleState(ConsoleStateChangedRequest::State state) {
    using State = ConsoleStateChangedRequest::State;
    if (state != State::OnHold && state != State::PickedUp) return;
    state == State::PickedUp ? _watch.start() : _watch.stop();
}

void RCApplication::checkInputFailure() {
    const bool isFailing = isForegroundOutOfReach();
    if (_isInputFailing == isFailing) return;
    _isInputFailing = isFailing;
    sendIpcMessage(InputFailStateResponse{isFailing});
}

void RCApplication::onDiagnostics(const DiagCommand& command) {
    if (const auto* const level = std::get_if<SetLogLevel>(&command.command)) {
        const auto chosen = static_cast<common::ILogger::Level>(level->level);
        common::Logger::setLevel(chosen);
        setLogWrapperLevel(chosen);
    } else if (std::get_if<SimulateCrash>(&command.command)) {
        _logger.info("simulate crash");
        common::Logger::flush();
        std::abort();
    } else if (std::get_if<SimulateMediaSessionError>(&command.command)) {
        _logger.info("Simulate Media Session Error.");
        if (_media) _media->onSessionError(qdmmedialib::fatalSessionError, "simulated media session error");
    } else if (std::get_if<SimulateBrokenDataChannel>(&command.command)) {
        _isChannelBroken = true;
    } else if (std::get_if<SimulateScreenCaptureError>(&command.command)) {
        _logger.info("Simulate Screen Capture Error.");
        if (auto* const capturer = _capturers.capturer()) capturer->simulateError();
    } else if (const auto* const level = std::get_if<SetJingleLogLevel>(&command.command)) {
        if (_media) _media->setJingleLogLevel(level->level);
    }
}

// -- The screen

// Called at once, not as a task: a pause must not wait for the technician's messages. Otherwise the
// technician could click an answer to the question.
void RCApplication::applyRights() {
    const bool mayControl = _rights.may(Right::Control);
    if (!mayControl && _input) _input->ReleaseAllPressedButtons();
    // Also remove the technician's drawing, which could cover the question.
    if (!mayControl && _whiteboard) _whiteboard->clear();

    auto* const capturer = _capturers.capturer();
    const bool isSeen = _rights.may(Right::SeeScreen);
    if (!_media || !capturer || isSeen == _isStreaming) return;
    setStreaming(isSeen);
    if (isSeen) {
        capturer->startCapturing();
        _media->startLocalStream();
    } else {
        _media->stopLocalStream();
        capturer->pauseCapturing();
    }
    if (_isConnected) reportMonitors();
}

void RCApplication::setStreaming(bool isStreaming) {
    _isStreaming = isStreaming;
    if (isStreaming) placeInput();
    if (_input) _input->setShown(isStreaming);
}

void RCApplication::placeInput() {
    const auto* const capturer = _capturers.capturer();
    if (_input && capturer) _input->setScreenRects(capturer->getScreenSharingRects());
}

void RCApplication::reportMonitors() {
    DisplayChanged change;
    // Without a data channel the technician sees nothing. The monitors are reported when it opens.
    if (const auto* const capturer = _capturers.capturer(); capturer && _isStreaming && _isConnected) {
        for (const auto& [id, rect] : capturer->getScreenSharingRects()) {
            change.monitorIDs.push_back(static_cast<std::uint32_t>(id));
            change.monitorRects.push_back({rect.left, rect.top, rect.right, rect.bottom});
        }
        for (const auto& monitor : capturer->getMonitorList().monitors) {
            if (monitor.isAllMonitors) change.allMonitorId = static_cast<std::uint32_t>(monitor.id);
        }
        if (change.monitorIDs.empty()) return;
    } else {
        change.state = ScreenShareState::CustomerEnded;
    }
    sendIpcMessage(change);
}

void RCApplication::onCapturerReady(IScreenCapturer& capturer) {
    if (!_media) return buildMedia(capturer);
    const auto [left, top, right, bottom] = maximumResolution();
    _media->setMaxResolution(right - left, bottom - top);
    _media->setVideoCaptureListener(&capturer);
    applyRights();
    sendMonitorList();
    if (_isConnected) reportMonitors();
}

void RCApplication::onCapturerEnds() {
    if (!_media) return;
    // The library's last picture may show content that must not be visible any more.
    if (_isStreaming) _media->stopLocalStream();
    setStreaming(false);
    _media->setVideoCaptureListener(nullptr);
}

void RCApplication::reportCaptureFailure(FatalError::RequiredAction action, const char* message) {
    reportError(FatalError::Type::InitFailed, action, message);
}

RECT RCApplication::maximumResolution() const {
    constexpr RECT least{0, 0, 1920, 1080};
    const auto monitor = _capturers.selectedMonitor();
    // Compare the areas: a monitor may be upright, and several monitors may be wide.
    const auto area = [](const RECT& rect) {
        return std::int64_t{rect.right - rect.left} * (rect.bottom - rect.top);
    };
    return monitor && area(monitor->rect) > area(least) ? monitor->rect : least;
}

// -- The technician's page

void RCApplication::opened() {
    _logger.info("data channel opened, the screen is %s", _isStreaming ? "shown" : "not shown");
    _isConnected = true;
    _watch.setConnected(true);
    reportMonitors();
}

void RCApplication::closed() {
    _logger.debug("data channel closed");
    if (_input) _input->ReleaseAllPressedButtons();
    // The technician is gone and can't remove the drawing any more.
    if (_whiteboard) _whiteboard->clear();
    _isConnected = false;
    _watch.setConnected(false);
    reportMonitors();
}

void RCApplication::onMessage(const char* text) {
    if (_isChannelBroken) return;
    _watch.noteTraffic();
    if (_input) _input->noteTraffic();
    const ReceivedMessage received(text);
    if (!received) {
        logWarningRateLimited(_logger, std::chrono::minutes(1),
                              "A message from the page of %zu characters can't be read and is dropped",
                              std::strlen(text));
        return;
    }
    const auto& message = *received;
    using Payload = datachannel::InboundPayload;

    if (const auto right = rightFor(message.payload_type()); right && !_rights.may(*right)) return;
    switch (message.payload_type()) {
        case Payload::SelectMonitor:
            selectMonitor(message.payload_as_SelectMonitor()->monitor_id());
            break;
        case Payload::DataChannelTestPong:
            if (!std::exchange(_isPongReported, true)) _metrics.report(event(tags::healthDataChannelPong));
            break;
        case Payload::DrawRectangle:
            draw(*message.payload_as_DrawRectangle());
            break;
        case Payload::CtrlAltDel:
            if (message.payload_as_CtrlAltDel()->ignored()) break;
            _logger.info("CtrlAltDel message received");
            // This also works at the logon screen, which has no picture.
            if (_input) _input->ApplyCtrlAltDel();
            break;
        default:
            if (_input) _input->onDataChannelMessage(message);
    }
}

void RCApplication::requestCtrlAltDel() {
    sendIpcMessage(CtrlAltDelRequest{});
}

void RCApplication::customerControllingAction(bool inProgress) {
    sendIpcMessage(CustomerControllingAction{inProgress});
}

void RCApplication::sendPing() {
    if (!_media) return;
    flatbuffers::FlatBufferBuilder builder;
    _media->sendMessageOnDataChannel(finish(builder, datachannel::CreateDataChannelTestPing(builder)));
}

void RCApplication::sendMonitorList() {
    const auto* const capturer = _capturers.capturer();
    if (_media && capturer) _media->sendMessageOnDataChannel(capturer->getMonitorList().serialize());
}

void RCApplication::reportChannelFailure(FatalError::Type type, const char* message) {
    reportError(type, FatalError::RequiredAction::Nothing, message);
}

void RCApplication::selectMonitor(std::int32_t id) {
    _logger.info("SelectMonitor received, monitor id:%d", id);
    if (!_capturers.capturer()) return;
    if (_capturers.selectMonitor(id)) {
        const auto [left, top, right, bottom] = maximumResolution();
        if (_media) _media->setMaxResolution(right - left, bottom - top);
        placeInput();
        reportMonitors();
    } else {
        _logger.warning("Invalid monitor ID");
    }
    _channelQueue->push([this] { sendMonitorList(); });
}

void RCApplication::draw(const datachannel::DrawRectangle& rectangle) {
    if (!_whiteboard || !_whiteboard->isValid()) {
        _logger.trace("DrawRectangle message received, but board isn't initialized yet");
        return;
    }
    const int x = rectangle.x(), y = rectangle.y(), width = rectangle.width(), height = rectangle.height();
    const int red = rectangle.red(), green = rectangle.green(), blue = rectangle.blue();
    _logger.trace(
        "DrawRectangle message received: x: %d, y: %d, width: %d, height: %d, red: %d, green: %d, blue: %d",
        x, y, width, height, red, green, blue);
    if (red == -1 && green == -1 && blue == -1) {
        _whiteboard->clear();
        return;
    }
    const auto monitor = _capturers.selectedMonitor();
    if (!monitor) return;
    const auto& area = monitor->rect;
    // The drawing must be inside the monitor, whatever the page sends.
    if (x < 0 || y < 0 || width <= 0 || height <= 0 || width > area.right - area.left - x ||
        height > area.bottom - area.top - y) {
        _logger.warning("A rectangle outside of the monitor is not drawn");
        return;
    }
    const RECT place{area.left + x, area.top + y, area.left + x + width, area.top + y + height};
    // Clicks go through the drawing to the windows below it. So it is removed when the customer uses the
    // computer.
    if (_localInput.isInUse()) {
        _whiteboard->clear();
        return;
    }
    if (!_whiteboard->setBoardSize(place.left, place.top, width, height) || !_whiteboard->show()) {
        _logger.error("Failed to set board size or show for latency rectangle drawing");
        return;
    }
    if (!_whiteboard->drawRectangle(0, 0, width, height, red, green, blue)) {
        _logger.error("Failed to draw a rectangle for latency on the whiteboard");
    }
    watchPainting();
}

void RCApplication::watchPainting() {
    constexpr std::int64_t lookMs = 200;
    if (std::exchange(_isPaintingWatched, true)) return;
    _queue->push(
        [this](bool& runAgain, std::uint32_t) {
            if (_whiteboard && _localInput.isInUse()) _whiteboard->clear();
            runAgain = _isPaintingWatched =
                _whiteboard && _whiteboard->place().left < _whiteboard->place().right;
        },
        lookMs);
}

} // namespace rc
