/*
 * Passes calls on to the real windows and adds what the component test needs to act as the
 * customer. The constructor registers handlers that store the test's answers and close the
 * session; the two dialogs with an answer are shown first, and answer() then presses the button in
 * them. An answer has to arrive before its question is shown, since it is looked up at that
 * moment.
 */
#pragma once

#include <map>

#include "widgets/IAppletUiProvider.h"

namespace testport {

// The customer's windows, with the component test as the customer: it answers questions and ends the session.
class Windows final : public IAppletUiProvider {
public:
    // The windows must outlive the object.
    explicit Windows(IAppletUiProvider& windows);

    // IAppletUiProvider
    void setCloseable(Closeable* closeable) override;
    void setTitle(const std::string& title) override { _windows.setTitle(title); }
    void showProxyCredentialsDialog(
        const std::wstring& refusedUser, const std::string& description,
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)> onResult)
        override {
        _windows.showProxyCredentialsDialog(refusedUser, description, std::move(onResult));
    }
    // Passed on without answer(), so the test cannot settle this question with a stored answer.
    void showUnattendedPermissionDialog(const std::string& agentName,
                                        std::function<void(bool allowed, bool timedOut)> onResult) override {
        _windows.showUnattendedPermissionDialog(agentName, std::move(onResult));
    }
    void showRemoteControlPermissionDialog(
        const std::string& agentName, bool isSilenceNo,
        std::function<void(bool allowed, bool timedOut)> onResult) override {
        _windows.showRemoteControlPermissionDialog(agentName, isSilenceNo, std::move(onResult));
    }
    void showFileBrowserPermissionDialog(const std::string& agentName,
                                         std::function<void(bool allowed, bool timedOut)> onResult) override;
    void showEndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult) override;
    void setQuestionsHandler(std::function<void(bool areOpen)> handler) override {
        _windows.setQuestionsHandler(std::move(handler));
    }
    void withdrawQuestions() override { _windows.withdrawQuestions(); }
    void withdrawProxyQuestion() override { _windows.withdrawProxyQuestion(); }
    void openUrl(const std::string& url) override { _windows.openUrl(url); }
    void setClipboardHandler(std::function<void()> handler) override {
        _windows.setClipboardHandler(std::move(handler));
    }
    void showAccess(const interprocess::ipcmessages::TechnicianAccess& access) override {
        _windows.showAccess(access);
    }
    void setPauseHandler(std::function<void(bool isPaused)> handler) override {
        _windows.setPauseHandler(std::move(handler));
    }
    void showMonitors(const interprocess::ipcmessages::DisplayChanged& change) override {
        _windows.showMonitors(change);
    }
    IChatWindow* getChatWindow() override { return _windows.getChatWindow(); }

private:
    // The component test's numbers.
    enum Question : int { Files = 3, EndOfSession = 4 };

    // Presses the accept or reject button of the dialog with this class name; with {3: true}
    // stored, Files is accepted. Without a stored answer, nothing is pressed. The presses are
    // queued and repeated for about five seconds, so the name must outlive the call, as a string
    // literal does.
    void answer(Question question, const char* dialog);

    IAppletUiProvider& _windows;
    // Null until the client sets it; a request to end the session then does nothing.
    Closeable* _closeable = nullptr;
    // The test's answers by the question's number. Other questions stay open.
    std::map<int, bool> _answers;
};

} // namespace testport
