#pragma once

#include <functional>
#include <string>

#include "interprocess/messages/AttendedMessages.h"
#include "interprocess/messages/RemoteControlMessages.h"
#include "widgets/Closeable.h"
#include "widgets/chat/IChatWindow.h"

// All that the customer sees during a session, for the rest of the process. What others ask and send appears
// after the caller's own task, in the order of the calls and never before something that the customer does.
// What is shared, and the question that the customer's own goodbye leads to, are shown at once.
//
// One question is on the screen at a time. Each is answered exactly once, also by a closed window or by its
// countdown, unless it is withdrawn. Asked again while it is open, it stays as it is, and its answer goes to
// the latest request. Main thread only.
class IAppletUiProvider {
public:
    virtual ~IAppletUiProvider() = default;

    // Called once the windows exist.
    virtual void setOpenChatHandler(std::function<void()> handler) = 0;
    virtual void setCloseable(Closeable* closeable) = 0;
    virtual void setTitle(const std::string& title) = 0;

    // The user is one whose password the proxy has refused, if there was one. After a cancel, the customer
    // can open the question again until it is withdrawn. The dialog starts without a password, whatever is
    // passed.
    virtual void showProxyCredentialsDialog(
        const std::wstring& refusedUser, const std::wstring& password, const std::string& description,
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)>
            onResult) = 0;
    // Each names the technician for whom the customer answers.
    virtual void showUnattendedPermissionDialog(
        const std::string& agentName, std::function<void(bool allowed, bool timedOut)> onResult) = 0;
    virtual void showRemoteControlPermissionDialog(
        const std::string& agentName, bool isSilenceNo,
        std::function<void(bool allowed, bool timedOut)> onResult) = 0;
    virtual void showFileBrowserPermissionDialog(
        const std::string& agentName, std::function<void(bool allowed, bool timedOut)> onResult) = 0;
    virtual void showEndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult) = 0;

    // Hears whether there are questions: before each one can be seen, and when it has gone.
    virtual void setQuestionsHandler(std::function<void(bool areOpen)> handler) = 0;
    // Closes those of a main process that has gone: nobody would hear the answer. What the
    // customer has begun stays. The handler hears what is left.
    virtual void withdrawQuestions() = 0;
    // Nobody needs the proxy's password any more.
    virtual void withdrawProxyQuestion() = 0;

    // In the customer's own browser, unless another page has opened in the last two seconds.
    virtual void openUrl(const std::string& url) = 0;

    // Called whenever somebody has copied something.
    virtual void setClipboardHandler(std::function<void()> handler) = 0;

    // What the technician may do, and how to pause it.
    virtual void showAccess(const interprocess::ipcmessages::TechnicianAccess& access) = 0;
    virtual void setPauseHandler(std::function<void(bool isPaused)> handler) = 0;
    // The monitors that are framed while the technician sees them.
    virtual void showMonitors(const interprocess::ipcmessages::DisplayChanged& change) = 0;

    virtual IChatWindow* getChatWindow() = 0;
};
