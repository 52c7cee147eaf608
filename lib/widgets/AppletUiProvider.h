#pragma once

#include <deque>
#include <map>
#include <memory>
#include <set>

#include <QObject>
#include <QPointer>
#include <QTimer>
#include <QUrl>

#include "widgets/AppletUiOptions.h"
#include "widgets/IAppletUiProvider.h"
#include "widgets/chat/MainWindow.h"
#include "widgets/dialogs/ProxyCredentialsDialog.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"
#include "widgets/sharing/WindowSharingIndicatorFrame.h"
#include "widgets/theme/ThemeController.h"

class AppletUiProvider final : public IAppletUiProvider {
public:
    explicit AppletUiProvider(const AppletUiOptions& options);
    ~AppletUiProvider() override;

    void setOpenChatHandler(std::function<void()> handler) override;
    void setCloseable(Closeable* closeable) override;
    void setTitle(const std::string& title) override;
    void showProxyCredentialsDialog(const std::wstring& refusedUser, const std::wstring& password,
                                    const std::string& description,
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
    void showAccess(const interprocess::ipcmessages::TechnicianAccess& access) override;
    void setPauseHandler(std::function<void(bool)> handler) override;
    void showMonitors(const interprocess::ipcmessages::DisplayChanged& change) override;
    IChatWindow* getChatWindow() override;

private:
    void later(std::function<void()> work);
    void createWindows();
    // Shows a dialog over the chat, or over the sharing bar where there is none.
    void open(Dialog* dialog);
    void withdraw(Dialog* dialog);
    void tellQuestions();
    void showNextPage();
    void togglePause();
    void showFrames();
    void show();

    const AppletUiOptions _options;
    const ThemeController _theme;
    std::function<void()> _onOpenChat;
    std::function<void(bool)> _onPause;
    interprocess::ipcmessages::TechnicianAccess _access;
    // Those that the technician has chosen, sees, and sees or has just seen.
    std::map<std::uint32_t, QRect> _monitors, _seen, _framed;
    WindowSharingIndicatorFrame _frames;
    std::unique_ptr<MainWindow> _mainWindow;
    std::unique_ptr<SessionFinisherBottomBar> _bottomBar;
    QPointer<ProxyCredentialsDialog> _proxyDialog;
    std::set<Dialog*> _questions;
    std::function<void(bool)> _onQuestions;
    std::deque<QUrl> _waitingPages;
    QTimer _pageRest;
    // Runs while the technician may only have gone for a moment.
    QTimer _departure;
    QTimer _framesRest;
    QTimer _pause;
    // Receives what is done later; gone first.
    QObject _context;
};
