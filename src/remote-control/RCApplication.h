#pragma once

#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IpcMessageHandlers.h"
#include "remote-control/CapturerKeeper.h"
#include "remote-control/ChannelWatch.h"
#include "remote-control/IRCApplication.h"
#include "remote-control/MediaSessionController.h"
#include "remote-control/Messages.h"
#include "remote-control/UIController.h"
#include "remote-control/UserInputApplier.h"
#include "remote-control/Whiteboard.h"
#include "screen/input/InputHook.h"

namespace rc {

class RCApplication final : public IRCApplication,
                            private IDataChannelHandler,
                            private MediaSessionControllerDelegate,
                            private IUserInputApplierDelegate,
                            private CapturerKeeper::Owner,
                            private ChannelWatch::Owner {
public:
    // The arguments must outlive this object.
    RCApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                  const consent::TechnicianRights& rights);
    ~RCApplication() override;

    // common::Application
    bool start() override;
    void quit();

    // IRCApplication
    void onIpcMessage(const std::string& json) override;

private:
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    using FatalError = interprocess::ipcmessages::FatalError;
    using Right = consent::Right;

    // IDataChannelHandler
    void opened() override;
    void closed() override;
    void onMessage(const char* text) override;

    // MediaSessionControllerDelegate
    void sendIpcMessage(const IpcMessage& message) override;

    // IUserInputApplierDelegate
    void requestCtrlAltDel() override;
    void customerControllingAction(bool inProgress) override;

    // CapturerKeeper::Owner
    void onCapturerReady(IScreenCapturer& capturer) override;
    void onCapturerEnds() override;
    void reportCaptureFailure(FatalError::RequiredAction action, const char* message) override;

    // ChannelWatch::Owner
    void sendPing() override;
    void sendMonitorList() override;
    void reportChannelFailure(FatalError::Type type, const char* message) override;

    // Adds the handlers for messages of the session.
    void addMessages();
    void startRemoteControl();
    void onMediaOffer(const std::string& message);
    void onConsoleState(interprocess::ipcmessages::ConsoleStateChangedRequest::State state);
    void onDiagnostics(const interprocess::ipcmessages::DiagCommand& command);
    void checkInputFailure();

    // Handlers for messages of the technician's page.
    void selectMonitor(std::int32_t id);
    void draw(const datachannel::DrawRectangle& rectangle);
    void watchPainting();

    bool build();
    void buildMedia(IScreenCapturer& capturer);
    RECT maximumResolution() const;
    // Starts or stops pictures and input, depending on the customer's consent.
    void applyRights();
    // The technician's input is only accepted while the picture is shown.
    void setStreaming(bool isStreaming);
    void placeInput();
    // Tells the technician's page which monitors are visible.
    void reportMonitors();
    void reportError(FatalError::Type type, FatalError::RequiredAction action, const char* message);

    common::ITaskScheduler& _scheduler;
    common::Logger _logger{"RcApplication"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    const helper::ApplicationType _host;
    interprocess::IpcMessageHandlers _messages;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<common::ITaskQueue> _channelQueue;

    CapturerKeeper _capturers;
    const consent::TechnicianRights& _rights;
    consent::TechnicianRights::Subscription _rightsChanges;
    ChannelWatch _watch;
    std::unique_ptr<UIController> _control;
    std::unique_ptr<UserInputApplier> _input;
    std::unique_ptr<Whiteboard> _whiteboard;
    std::unique_ptr<MediaSessionController> _media;

    std::shared_ptr<const qdmmedialib::ProxyInfo> _proxy;
    // An offer that came before the media session. The last one counts.
    std::string _pendingOffer;
    bool _isQuitting = false;
    bool _isStreaming = false;
    bool _isConnected = false;
    bool _isChannelBroken = false;
    bool _isPongReported = false;
    const CQDMTerminalInputHookHelper _localInput{this};
    bool _isPaintingWatched = false;
    // Empty before the first result.
    std::optional<bool> _isInputFailing;
};

} // namespace rc
