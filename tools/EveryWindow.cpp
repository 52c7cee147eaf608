/*
 * Builds the client's windows with made-up content, one state after the other, and hands each to a
 * visitor function while it is visible. The methods behind showAll() make their own windows, bring
 * them to a state through public calls and button clicks, and pass them on to show() with a name.
 * That one waits until the event loop is quiet, calls the visitor and hides the window again, so
 * code that goes on with the same window has to open it first where it must be visible. The steps
 * share only the theme, the folder, the visitor and a counter for files. A QApplication has to
 * exist before.
 */
#include "EveryWindow.h"

#include <QApplication>
#include <QFileDialog>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>

#include "widgets/IncomingWork.h"
#include "widgets/chat/MainWindow.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/dialogs/ProxyCredentialsDialog.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"
#include "widgets/tray/UnattendedUiProvider.h"

namespace {

using Status = common::FileTransferInfo::Status;
using common::SystemMessage;
using common::SystemMessageType;

constexpr char technician[] = "Maren Lindqvist";
// One fixed time for all messages and files, so that the pictures of two runs do not differ by the
// clock.
constexpr std::int64_t noon = 1'700'000'000'000;

// Runs the event loop by hand, as nobody else runs it here. The first loop sleeps between events
// and ends only when no work is on its way to the windows.
void settle() {
    while (hasIncomingWork()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // Handling one event can post others, such as a layout and then a repaint, so a single round
    // would leave some of them open. These rounds do not wait for new events.
    for (int i = 0; i < 5; ++i) QCoreApplication::processEvents();
}

// Lives only for the one call of showEveryWindow(). It keeps references to the theme and the
// visitor, so both must outlive it.
class EveryWindow {
public:
    EveryWindow(const ThemeController& theme, const QString& folder, const WindowVisitor& look)
        : _theme(theme), _folder(folder), _look(look) {}

    void showAll() {
        showConversation();
        showScripts();
        showFiles();
        showFileProblems();
        showStates();
        showDialogs();
        showTray(false);
        showTray(true);
    }

private:
    // The name is all that tells the visitor which state it sees, so each state needs its own. The
    // visitor has to be done with the window when it returns, because the window is hidden right
    // after.
    void show(QWidget& window, const QString& name) {
        window.show();
        settle();
        _look(window, name);
        window.hide();
    }

    std::unique_ptr<MainWindow> makeChat() const {
        auto window = std::make_unique<MainWindow>(
            _theme, AppletUiOptions{true, false, helper::ApplicationType::Unattended});
        window->resize(400, 560);
        return window;
    }

    // Leaves the window open, since the scroll bar knows its maximum only after the contents were
    // laid out. Without settle() the maximum could still be that of an empty chat. The following
    // show() then hides the window.
    void scrollToEnd(MainWindow& window) {
        window.show();
        settle();
        auto* const bar = window.findChild<QScrollArea*>()->verticalScrollBar();
        bar->setValue(bar->maximum());
    }

    // Takes three pictures of one window, and each state builds on the one before:
    // "chat-reconnecting" still has all the messages of "chat". An empty sender together with true
    // marks the customer's own messages.
    void showConversation() {
        const auto window = makeChat();
        auto& chat = *window->getMessageContainer();
        chat.addSystemMessage(SystemMessageType::Success, SystemMessage::RemoteControlConnected, noon,
                              {technician});
        chat.addMessage(technician, "Hello! I can see your screen now. Which program does not start?", false,
                        noon, true);
        chat.addMessage("", "The accounting one. It says \"missing file\" and closes again.", true, noon,
                        true);
        chat.addMessage("", "Since this morning.", true, noon, true);
        // Markup in a message shows whether the chat treats it as plain text.
        chat.addMessage(technician, "Thank you, <b>please do not restart</b> the computer yet.", false, noon,
                        true);
        chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionRecording, noon, {});
        chat.addMessage(technician, "שלום, אני יכול לראות את המסך שלך.", false, noon, true);
        // An address without blanks gives the line no usual place to break, which shows whether
        // the bubble stays within the window's width.
        chat.addMessage(technician,
                        "https://example.test/a/very/long/address/that/has/no/blank/in/it/and/goes/on/and/on",
                        false, noon, true);
        window->showAccess({true, true});
        scrollToEnd(*window);
        show(*window, "chat");
        window->showAccess({true, true, true});
        show(*window, "chat-paused");
        chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionDisconnected, noon, {});
        window->setConnected(false);
        chat.addSystemMessage(SystemMessageType::Success, SystemMessage::SessionReconnecting, noon, {});
        show(*window, "chat-reconnecting");
    }

    // Texts from right to left, and a language without blanks between words.
    void showScripts() {
        const auto window = makeChat();
        window->resize(400, 620);
        auto& chat = *window->getMessageContainer();
        constexpr char arab[] = "ليلى حداد";
        chat.addSystemMessage(SystemMessageType::Success, SystemMessage::RemoteControlConnected, noon,
                              {arab});
        chat.addMessage(arab, "مرحبًا! هل يمكنك فتح الملف report.pdf (الصفحة 3)؟", false, noon, true);
        chat.addMessage("", "نعم، لحظة من فضلك.", true, noon, true);
        addFile(chat, arab, "تقرير المبيعات 2024.pdf", 1'048'576);
        // Gives a bar that is about half full: 2,000,000 of 4,096,000 bytes are 49 percent. The
        // file above gets no update and so stays new.
        update(chat, addFile(chat, arab, "صور.zip", 4'096'000), Status::InProgress, 2'000'000);
        update(chat, addFile(chat, "", "חשבונית (2).pdf", 2'048), Status::Finished);
        chat.addMessage("דנה", "שלום, אני יכולה לראות את המסך שלך. אפשר להתחיל?", false, noon, true);
        chat.addMessage("山田", "こんにちは。プリンターの電源は入っていますか？少し時間がかかります。", false,
                        noon, true);
        scrollToEnd(*window);
        show(*window, "chat-scripts");
    }

    // Adds a new file to the chat and returns its description. Callers pass that on to update(),
    // which finds the same file again by its guid.
    common::FileTransferInfo addFile(IMessageContainer& chat, const char* sender, const char* name,
                                     std::int64_t size) {
        common::FileTransferInfo info;
        info.sender = sender;
        info.path = info.name = name;
        // Counts over all windows of the run, so the first file gets "1" and no two files share a
        // guid.
        info.guid = std::to_string(++_fileCount);
        info.size = size;
        info.time = noon;
        info.isAutoDownload = false;
        info.status = Status::New;
        chat.addFile(info, true);
        return info;
    }

    // Works on a copy of the description, so a caller's own one keeps its old status. Without
    // further arguments, progress is 0 and the problem has its default value.
    static void update(IMessageContainer& chat, common::FileTransferInfo info, Status status,
                       std::int64_t progress = 0, common::FileProblem problem = {}) {
        info.status = status;
        info.progress = progress;
        info.problem = problem;
        chat.updateFile(info);
    }

    // The window that opens after a click on the button.
    void showOpenedBy(QAbstractButton& button, const QString& name) {
        // The click has to return while the new window is still open. A dialog that ran its own
        // event loop inside the click would stop everything here.
        button.click();
        settle();
        for (auto* const window : button.window()->findChildren<QDialog*>()) {
            // The button's window can also own dialogs that are not open, and these are not to be
            // shown.
            if (!window->isVisible()) continue;
            // Otherwise the picture would depend on the directory in which the program was
            // started.
            if (auto* const files = qobject_cast<QFileDialog*>(window)) files->setDirectory(_folder);
            show(*window, name);
            window->close();
        }
        settle();
    }

    void showFiles() {
        const auto window = makeChat();
        auto& chat = *window->getMessageContainer();
        // Hides the method of the same name to save the first argument, which is why it needs
        // "this" to reach the method.
        const auto addFile = [&](const char* sender, const char* name, std::int64_t size) {
            return this->addFile(chat, sender, name, size);
        };
        using Problem = common::FileProblem;
        update(chat, addFile("", "screenshot.png", 184'320), Status::Finished);
        auto cancelled = addFile("", "everything.zip", 734'003'200);
        // update() sets only status, progress and problem, so the one who cancelled must be filled
        // in before.
        cancelled.cancelledBy = technician;
        update(chat, cancelled, Status::Cancelled);
        update(chat, addFile("", "log.txt", 2'048), Status::Failed, 0, Problem::Changed);
        addFile("", "report.pdf", 1'048'576);
        update(chat, addFile("", "holiday pictures from last summer and the one before.zip", 4'096'000),
               Status::InProgress, 2'600'000);
        update(chat, addFile(technician, "repair-tool-setup.exe", 12'582'912), Status::New, 0,
               Problem::NoRoom);
        update(chat, addFile(technician, "driver.msi", 9'000'000), Status::InProgress, 3'000'000);
        scrollToEnd(*window);
        show(*window, "files");
        // The last show() has hidden the window, and the buttons are to be clicked in an open one.
        window->show();
        showOpenedBy(*window->findChild<QToolButton*>("sendFileButton"), "one-file-only");
        showOpenedBy(*window->findChild<QToolButton*>("cancelButton"), "ask-cancel");
        showOpenedBy(*window->findChild<QPushButton*>("downloadButton"), "save-file");
        // The same button is clicked once more in a chat without any files, as the first chat has
        // transfers under way.
        const auto other = makeChat();
        other->show();
        showOpenedBy(*other->findChild<QToolButton*>("sendFileButton"), "send-file");
    }

    // Each turn of the loops adds a file of its own, so the window ends with seven: three failed
    // ones from the customer, two new ones and two running ones from the technician.
    void showFileProblems() {
        const auto window = makeChat();
        window->resize(400, 620);
        auto& chat = *window->getMessageContainer();
        using Problem = common::FileProblem;
        for (const auto problem : {Problem::Unreadable, Problem::Changed, Problem::Lost})
            update(chat, addFile(chat, "", "report.pdf", 1'048'576), Status::Failed, 0, problem);
        for (const auto problem : {Problem::NoRoom, Problem::NotWritable})
            update(chat, addFile(chat, technician, "driver.msi", 9'000'000), Status::New, 0, problem);
        for (const auto problem : {Problem::Cut, Problem::OnHold})
            update(chat, addFile(chat, technician, "driver.msi", 9'000'000), Status::InProgress, 0, problem);
        scrollToEnd(*window);
        show(*window, "file-problems");
    }

    void showStates() {
        const auto window = makeChat();
        show(*window, "chat-empty");
        SessionFinisherBottomBar bar({true, false, helper::ApplicationType::Attended});
        bar.showAccess({true, true});
        show(bar, "sharing-bar");
        bar.showAccess({true, true, true});
        show(bar, "sharing-bar-paused");
        // The click works although show() has hidden the bar, because Qt only asks that the button
        // is enabled. The bar keeps its access from above, so the short form is that of a paused
        // session.
        bar.findChild<QPushButton*>("hideButton")->click();
        show(bar, "sharing-bar-short");
        SessionFinisherBottomBar only({false, false, helper::ApplicationType::Attended});
        show(only, "sharing-bar-only");
    }

    void showDialogs() {
        // Accepts any number and kind of arguments, so it fits the callbacks of all these dialogs.
        // Nothing here depends on an answer.
        const auto ignore = [](auto&&...) {};
        FileBrowserPermissionDialog files(technician, ignore, nullptr);
        show(files, "ask-files");
        UnattendedPermissionDialog unattended(technician, ignore, nullptr);
        show(unattended, "ask-unattended");
        RemoteControlPermissionDialog control(technician, false, ignore, nullptr);
        show(control, "ask-control");
        EndSessionConfirmationDialog end(ignore, nullptr);
        show(end, "ask-end");
        EndSessionConfirmationDialog endWithFiles(ignore, nullptr, true);
        show(endWithFiles, "ask-end-with-files");
        ProxyCredentialsDialog proxy(ignore, nullptr);
        proxy.setProxyInfo("proxy.example.test:3128");
        show(proxy, "ask-proxy");
        // Open again after show(), so that the confirm button can be clicked while the user and
        // password are still empty.
        proxy.show();
        showOpenedBy(*proxy.findChild<QPushButton*>("confirmButton"), "proxy-incomplete");
        // A very long name shows how the dialog copes when the text needs more room.
        RemoteControlPermissionDialog stranger(
            "Doctor Wilhelmina Featherstonehaugh-Cholmondeley from the second floor", false, ignore, nullptr);
        show(stranger, "ask-control-long");
        LogonCredentialsDialog logon(ignore);
        show(logon, "tray-credentials");
        JoinASessionDialog join(ignore);
        show(join, "tray-join");
        AboutDialog about("1234567", "Prod");
        show(about, "tray-about");
        UninstallConfirmationDialog uninstall(ignore);
        show(uninstall, "tray-uninstall");
    }

    // The open menu of an agent's tray icon, or of the customer's own application.
    void showTray(bool isOffline) {
        UnattendedUiProvider tray({"1234567", UnattendedEnvironment::Prod, isOffline});
        tray.setConnectionState(IUnattendedUiProvider::ConnectionState::Online);
        tray.credentialsStored();
        tray.sessionStateChanged(true);
        settle();
        // The tray object gives no access to its menu, so the menu is searched among all top-level
        // widgets of the application.
        for (auto* const window : QApplication::topLevelWidgets()) {
            auto* const menu = qobject_cast<QMenu*>(window);
            if (!menu || menu->isEmpty()) continue;
            // Highlights the second entry, as if the pointer were on it. The menu therefore needs
            // at least two.
            menu->setActiveAction(menu->actions()[1]);
            show(*menu, isOffline ? "tray-menu-offline" : "tray-menu");
        }
    }

    const ThemeController& _theme;
    const QString _folder;
    const WindowVisitor& _look;
    // Never reset, because the guids are made from it.
    int _fileCount = 0;
};

} // namespace

void showEveryWindow(const ThemeController& theme, const QString& folder, const WindowVisitor& look) {
    EveryWindow(theme, folder, look).showAll();
}
