#pragma once

#include <map>
#include <memory>
#include <vector>

#include <QDeadlineTimer>
#include <QObject>

#include "widgets/AppletUiOptions.h"
#include "widgets/IAppletUiProvider.h"
#include "widgets/chat/MainWindow.h"
#include "widgets/dialogs/PermissionDialog.h"
#include "widgets/dialogs/ProxyCredentialsDialog.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"
#include "widgets/sharing/WindowSharingIndicatorFrame.h"
#include "widgets/theme/ThemeController.h"

class AppletUiProvider final : public IAppletUiProvider {
public:
    explicit AppletUiProvider(const AppletUiOptions& options);
    ~AppletUiProvider() override;

    void setCloseable(Closeable* closeable) override;
    void setTitle(const std::string& title) override;
    void showProxyCredentialsDialog(const std::wstring& refusedUser, const std::string& description,
                                    ProxyCredentialsDialog::ResultHandler onResult) override;
    void showUnattendedPermissionDialog(const std::string& agentName,
                                        std::function<void(bool, bool)> onResult) override;
    void showRemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo,
                                           std::function<void(bool, bool)> onResult) override;
    void showFileBrowserPermissionDialog(const std::string& agentName,
                                         std::function<void(bool, bool)> onResult) override;
    void showEndSessionConfirmationDialog(std::function<void(bool)> onResult) override;
    void setQuestionsHandler(std::function<void(bool areOpen)> handler) override;
    void withdrawQuestions() override;
    void withdrawProxyQuestion() override;
    void openUrl(const std::string& url) override;
    void setClipboardHandler(std::function<void()> handler) override;
    void showAccess(const interprocess::ipcmessages::TechnicianAccess& access) override;
    void setPauseHandler(std::function<void(bool)> handler) override;
    void showMonitors(const interprocess::ipcmessages::DisplayChanged& change) override;
    IChatWindow* getChatWindow() override;

private:
    void createWindows();
    // Whether the same question is open already. If so, it stays as it is, and its answer goes to the latest
    // request. An open question of this kind about another technician or proxy is withdrawn.
    template <typename Question, typename ResultHandler>
    bool isOpen(const std::string& subject, const ResultHandler& onResult);
    template <typename Question, typename... Details>
    void ask(const PermissionDialog::ResultHandler& onResult, const std::string& agentName,
             Details... details);
    void open(Dialog* question);
    // Closes a question without an answer, unless the customer is typing the answer.
    void withdraw(Dialog* question);
    void withdrawAll(const std::function<bool(const Dialog*)>& isMeant);
    void showQuestion();
    bool isTextBeingWritten() const;
    void togglePause();
    void showFrames();
    void show();

    const AppletUiOptions _options;
    const ThemeController _theme;
    std::function<void(bool)> _onPause;
    interprocess::ipcmessages::TechnicianAccess _access;
    // Where the monitors lie that the technician has chosen, by their ids.
    std::map<std::uint32_t, QRect> _monitors;
    WindowSharingIndicatorFrame _frames;
    std::unique_ptr<MainWindow> _mainWindow;
    std::unique_ptr<SessionFinisherBottomBar> _bottomBar;
    // Only the first question is on the screen. The next one opens when it has gone.
    std::vector<Dialog*> _questions;
    std::function<void(bool)> _onQuestions;
    QDeadlineTimer _nextPage, _nextYes;
    // What is still to be done belongs to this object, which is the last member and goes first.
    QObject _context;
};
