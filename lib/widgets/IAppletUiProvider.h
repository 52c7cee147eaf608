#pragma once

#include <functional>
#include <string>

#include "interprocess/messages/AttendedMessages.h"
#include "interprocess/messages/RemoteControlMessages.h"
#include "widgets/Closeable.h"
#include "widgets/chat/IChatWindow.h"

// The customer's windows in a session, as the rest of the process sees them. Main thread only.
//
// Most calls take effect a moment later, in the order of the calls: see IncomingWork.h. What the technician
// may do, and the question whether to end the session, are shown at once.
//
// One question is on the screen at a time. Its handler is called once, also when the customer closes the
// window or the countdown ends. It is not called when the question is withdrawn. A question that is asked
// again while it is open stays as it is, and its answer goes to the latest handler.
class IAppletUiProvider {
public:
    virtual ~IAppletUiProvider() = default;

    virtual void setCloseable(Closeable* closeable) = 0;
    virtual void setTitle(const std::string& title) = 0;

    // `refusedUser` is the user whose password the proxy has just refused, or empty. After a cancel, the customer
    // can open the question again from the chat.
    virtual void showProxyCredentialsDialog(
        const std::wstring& refusedUser, const std::string& description,
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)>
            onResult) = 0;
    // The next three name the technician that the customer's answer is for.
    virtual void showUnattendedPermissionDialog(
        const std::string& agentName, std::function<void(bool allowed, bool timedOut)> onResult) = 0;
    virtual void showRemoteControlPermissionDialog(
        const std::string& agentName, bool isSilenceNo,
        std::function<void(bool allowed, bool timedOut)> onResult) = 0;
    virtual void showFileBrowserPermissionDialog(
        const std::string& agentName, std::function<void(bool allowed, bool timedOut)> onResult) = 0;
    virtual void showEndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult) = 0;

    // Called before each question opens and after it has gone.
    virtual void setQuestionsHandler(std::function<void(bool areOpen)> handler) = 0;
    // Closes the questions of a main process that has gone, which would not hear the answers. The customer's
    // own question stays, and so does an answer that they are typing.
    virtual void withdrawQuestions() = 0;
    // To be called when there is a way to the servers without the proxy's password.
    virtual void withdrawProxyQuestion() = 0;

    // Opens a page in the customer's browser, unless another one has opened in the last two seconds.
    virtual void openUrl(const std::string& url) = 0;

    // Called whenever the clipboard's content changes.
    virtual void setClipboardHandler(std::function<void()> handler) = 0;

    // What the technician may do. The customer can pause it.
    virtual void showAccess(const interprocess::ipcmessages::TechnicianAccess& access) = 0;
    virtual void setPauseHandler(std::function<void(bool isPaused)> handler) = 0;
    // The monitors that are framed while the technician sees them.
    virtual void showMonitors(const interprocess::ipcmessages::DisplayChanged& change) = 0;

    virtual IChatWindow* getChatWindow() = 0;
};
