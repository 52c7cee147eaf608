#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "common/events/EventBus.h"
#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/CustomersWord.h"
#include "interprocess/IpcMessageHandlers.h"
#include "qt-platform/IQtPlatform.h"
#include "system/ProcessMutex.h"
#include "ui/Clipboard.h"
#include "ui/UiController.h"
#include "widgets/IAppletUiProvider.h"

namespace solvane::ui {

// The process with the customer's windows. It tells the main process what the customer does, and ends when
// the main process stays away.
class UiApplication final : public Closeable,
                            private IClipboardDelegate,
                            private interprocess::IIpcControllerClient {
public:
    // All must outlive the object, but for the windows.
    UiApplication(common::ITaskScheduler& scheduler, common::IParams& params, IAppletUiProvider& provider,
                  IQtPlatform& platform);
    ~UiApplication() override;

    // False when another process shows the windows of this installation.
    bool start();

    void close(UiCloseType type) override;

private:
    using Kind = helper::ApplicationType;
    using Clock = std::chrono::steady_clock;

    void onClipboardTextChanged(const std::string& text, std::int64_t copiedAfter) override;
    // The technician may have sent the text before the customer paused.
    bool isTextWelcome() const override { return !_word.stands(consent::No::Refused); }

    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;

    void heed(Kind service);
    void heedEnd(Kind from);
    void showWindows();
    void pause(bool isPaused);
    void endSession();
    void setText(const Kind& from, const interprocess::ipcmessages::SetTextClipboardRequest& request);
    void obey(const interprocess::ipcmessages::DiagCommand& diagnostics) const;
    void tellMainProcess(const interprocess::ipcmessages::IpcMessage& message);
    void quit();
    void destroy();
    void afterThisEvent(std::function<void()> work);

    common::Logger _logger{"UiApplication"};
    common::ITaskScheduler& _scheduler;
    common::IParams& _params;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    IAppletUiProvider& _provider;
    IQtPlatform& _platform;
    std::optional<common::ProcessMutex> _instance;
    interprocess::IpcMessageHandlers _messages;
    std::unique_ptr<interprocess::IIpcController> _ipcController;
    // On the disk before any process is told, so that no crash takes the customer's word back.
    const consent::CustomersWord _word;
    std::unique_ptr<Clipboard> _clipboard;
    std::unique_ptr<UiController> _uiController;
    common::events::IEventBus::Connection _sessionChanges;
    Clock::time_point _mainProcessLost = Clock::now();
    // Empty before the first try.
    std::optional<bool> _isMainProcessConnected;
    bool _isQuitRequested = false;
    bool _isDestroyed = false;
};

} // namespace solvane::ui
