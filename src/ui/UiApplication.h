#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "application/Application.h"
#include "common/events/EventBus.h"
#include "common/logging/Logger.h"
#include "consent/CustomersWord.h"
#include "interprocess/IpcMessageHandlers.h"
#include "system/ProcessMutex.h"
#include "ui/Clipboard.h"
#include "ui/UiController.h"
#include "widgets/IAppletUiProvider.h"

namespace solvane::ui {

// The customer's windows in a session. Everything that the customer does becomes a message to the service,
// without which the windows are of no use: they close when it stays away.
class UiApplication final : public common::Application,
                            public Closeable,
                            private IClipboardDelegate,
                            private interprocess::IIpcControllerClient {
public:
    // The provider may be missing; the application then does not start.
    UiApplication(Arguments arguments, common::ITaskScheduler& scheduler, common::IParams& params,
                  IAppletUiProvider* provider, IQtPlatform& platform);
    ~UiApplication() override;

    // False also when another process has the windows of this installation.
    bool start() override;
    void quit() override;

    void close(UiCloseType type) override;

private:
    using Kind = helper::ApplicationType;
    using Clock = std::chrono::steady_clock;

    void onClipboardTextChanged(const std::string& text, std::int64_t copiedAfter) override;
    // It may have been sent before the customer paused.
    bool isTextWelcome() const override { return !_word.stands(consent::No::Refused); }

    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;

    void heed(Kind service);
    void heedEnd(Kind from);
    void showWindows();
    void pause(bool isPaused);
    void endSession();
    void wireChatWindow();
    void setText(const Kind& from, const interprocess::ipcmessages::SetTextClipboardRequest& request);
    void obey(const interprocess::ipcmessages::DiagCommand& diagnostics) const;
    void tellService(const interprocess::ipcmessages::IpcMessage& message);
    void destroy();
    // Runs when the event that leads to it is over.
    void later(std::function<void()> work);

    common::Logger _logger{"UiApplication"};
    common::ITaskScheduler& _scheduler;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    IAppletUiProvider* const _provider;
    IQtPlatform& _platform;
    std::optional<common::ProcessMutex> _instance;
    interprocess::IpcMessageHandlers _messages;
    std::unique_ptr<interprocess::IIpcController> _ipcController;
    // Written down before anybody is told, so that no crash takes it back.
    const consent::CustomersWord _word;
    std::unique_ptr<Clipboard> _clipboard;
    std::unique_ptr<UiController> _uiController;
    common::events::IEventBus::Connection _sessionChanges;
    Clock::time_point _serviceLost = Clock::now();
    // Nobody knows before the first try.
    std::optional<bool> _isServiceConnected;
    bool _isQuitRequested = false;
    bool _isDestroyed = false;
};

} // namespace solvane::ui
