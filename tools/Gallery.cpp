// Takes a picture of every window that the customer can see; see its help.

#include <QDir>
#include <QFile>
#include <QFileDialog>
#include <QMenu>
#include <QProcess>
#include <QPushButton>
#include <QScrollBar>
#include <QTextStream>
#include <list>

#include "Options.h"
#include "widgets/OthersWork.h"
#include "widgets/WindowApplication.h"
#include "widgets/chat/MainWindow.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/dialogs/ProxyCredentialsDialog.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"
#include "widgets/theme/ThemeController.h"
#include "widgets/tray/UnattendedUiProvider.h"

namespace {

using common::SystemMessage;
using common::SystemMessageType;

constexpr char help[] = R"(Saves a picture of every window that the customer can see.

  gallery FOLDER [LANGUAGE ...]

  In both themes, at three scales, and in all languages or the given ones: en de es fr it hu pt-br. The
  folder's index.html shows them side by side. It needs no display, and has one of 800x800 pixels: at larger
  scales the sharing bar is the short one, for want of room.
)";

const QStringList languages{"en", "de", "es", "fr", "it", "hu", "pt-br"};
const QStringList themes{"light", "dark"};
const QStringList scales{"1", "1.5", "2"};

constexpr char technician[] = "Maren Lindqvist";
constexpr std::int64_t noon = 1'700'000'000'000;

void settle() {
    while (hasWorkForOthers()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    for (int i = 0; i < 5; ++i) QCoreApplication::processEvents();
}

// The windows of one theme, one language and one scale.
class Pictures {
public:
    Pictures(const QString& folder, const ThemeController& theme) : _folder(folder), _theme(theme) {}

    void takeAll() {
        takeConversation();
        takeScripts();
        takeFiles();
        takeStates();
        takeDialogs();
        takeTray(false);
        takeTray(true);
    }

private:
    void save(QWidget& window, const QString& name) {
        window.show();
        settle();
        window.grab().save(_folder.filePath(name + ".png"));
        window.hide();
    }

    std::unique_ptr<MainWindow> makeChat() const {
        auto window = std::make_unique<MainWindow>(
            _theme, AppletUiOptions{true, false, helper::ApplicationType::Unattended});
        window->resize(400, 560);
        return window;
    }

    void scrollToEnd(MainWindow& window) {
        window.show();
        settle();
        auto* const bar = window.findChild<QScrollArea*>()->verticalScrollBar();
        bar->setValue(bar->maximum());
    }

    void takeConversation() {
        const auto window = makeChat();
        auto& chat = *window->getMessageContainer();
        chat.addSystemMessage(SystemMessageType::Success, SystemMessage::RemoteControlConnected, noon,
                              {technician});
        chat.addMessage(technician, "Hello! I can see your screen now. Which program does not start?", false,
                        noon, true);
        chat.addMessage("", "The accounting one. It says \"missing file\" and closes again.", true, noon,
                        true);
        chat.addMessage("", "Since this morning.", true, noon, true);
        chat.addMessage(technician, "Thank you, <b>please do not restart</b> the computer yet.", false, noon,
                        true);
        chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionRecording, noon, {});
        chat.addMessage(technician, "שלום, אני יכול לראות את המסך שלך.", false, noon, true);
        chat.addMessage(technician,
                        "https://example.test/a/very/long/address/that/has/no/blank/in/it/and/goes/on/and/on",
                        false, noon, true);
        window->showAccess({true, true});
        scrollToEnd(*window);
        save(*window, "chat");
        window->showAccess({true, true, true});
        save(*window, "chat-paused");
        window->reconnecting();
        save(*window, "chat-reconnecting");
    }

    // Words from right to left, and others that have no blanks.
    void takeScripts() {
        const auto window = makeChat();
        window->resize(400, 620);
        auto& chat = *window->getMessageContainer();
        constexpr char arab[] = "ليلى حداد";
        chat.addSystemMessage(SystemMessageType::Success, SystemMessage::RemoteControlConnected, noon,
                              {arab});
        chat.addMessage(arab, "مرحبًا! هل يمكنك فتح الملف report.pdf (الصفحة 3)؟", false, noon, true);
        chat.addMessage("", "نعم، لحظة من فضلك.", true, noon, true);
        addFile(chat, arab, "تقرير المبيعات 2024.pdf", 1'048'576);
        chat.updateFileProgress(addFile(chat, arab, "صور.zip", 4'096'000), 2'000'000);
        chat.fileTransferFinished(addFile(chat, "", "חשבונית (2).pdf", 2'048));
        chat.addMessage("דנה", "שלום, אני יכולה לראות את המסך שלך. אפשר להתחיל?", false, noon, true);
        chat.addMessage("山田", "こんにちは。プリンターの電源は入っていますか？少し時間がかかります。", false,
                        noon, true);
        scrollToEnd(*window);
        save(*window, "chat-scripts");
    }

    std::string addFile(IMessageContainer& chat, const char* sender, const char* name, std::int64_t size) {
        common::FileTransferInfo info;
        info.sender = sender;
        info.path = info.name = name;
        info.guid = std::to_string(++_fileCount);
        info.size = size;
        info.time = noon;
        info.isAutoDownload = false;
        chat.addFile(info, true);
        return info.guid;
    }

    // The window that opens when this button is pressed.
    void saveOpenedBy(QAbstractButton& button, const QString& name) {
        button.click();
        settle();
        for (auto* const window : button.window()->findChildren<QDialog*>()) {
            if (!window->isVisible()) continue;
            if (auto* const files = qobject_cast<QFileDialog*>(window)) files->setDirectory(_folder);
            save(*window, name);
            window->close();
        }
        settle();
    }

    void takeFiles() {
        const auto window = makeChat();
        auto& chat = *window->getMessageContainer();
        const auto addFile = [&](const char* sender, const char* name, std::int64_t size) {
            return this->addFile(chat, sender, name, size);
        };
        chat.fileTransferFinished(addFile("", "screenshot.png", 184'320));
        chat.fileTransferCancelled(addFile("", "everything.zip", 734'003'200), technician);
        chat.fileTransferFailed(addFile("", "log.txt", 2'048));
        addFile("", "report.pdf", 1'048'576);
        chat.updateFileProgress(
            addFile("", "holiday pictures from last summer and the one before.zip", 4'096'000), 2'600'000);
        addFile(technician, "repair-tool-setup.exe", 12'582'912);
        chat.updateFileProgress(addFile(technician, "driver.msi", 9'000'000), 3'000'000);
        scrollToEnd(*window);
        save(*window, "files");
        window->show();
        saveOpenedBy(*window->findChild<QToolButton*>("sendFileButton"), "one-file-only");
        saveOpenedBy(*window->findChild<QToolButton*>("cancelButton"), "ask-cancel");
        saveOpenedBy(*window->findChild<QPushButton*>("downloadButton"), "save-file");
        const auto other = makeChat();
        other->show();
        saveOpenedBy(*other->findChild<QToolButton*>("sendFileButton"), "send-file");
    }

    void takeStates() {
        const auto window = makeChat();
        save(*window, "chat-empty");
        SessionFinisherBottomBar bar({true, false, helper::ApplicationType::Attended});
        bar.showAccess({true, true});
        save(bar, "sharing-bar");
        bar.showAccess({true, true, true});
        save(bar, "sharing-bar-paused");
        bar.findChild<QPushButton*>("hideButton")->click();
        save(bar, "sharing-bar-short");
        SessionFinisherBottomBar only({false, false, helper::ApplicationType::Attended});
        save(only, "sharing-bar-only");
    }

    void takeDialogs() {
        const auto ignore = [](auto&&...) {};
        FileBrowserPermissionDialog files(ignore, nullptr);
        save(files, "ask-files");
        UnattendedPermissionDialog unattended(ignore, nullptr);
        save(unattended, "ask-unattended");
        RemoteControlPermissionDialog control(technician, ignore, nullptr);
        save(control, "ask-control");
        EndSessionConfirmationDialog end(ignore, nullptr);
        save(end, "ask-end");
        ProxyCredentialsDialog proxy(ignore, nullptr);
        proxy.setProxyInfo("proxy.example.test:3128");
        save(proxy, "ask-proxy");
        proxy.show();
        saveOpenedBy(*proxy.findChild<QPushButton*>("confirmButton"), "proxy-incomplete");
        RemoteControlPermissionDialog stranger(
            "Doctor Wilhelmina Featherstonehaugh-Cholmondeley from the second floor", ignore, nullptr);
        save(stranger, "ask-control-long");
        LogonCredentialsDialog logon(ignore);
        save(logon, "tray-credentials");
        JoinASessionDialog join(ignore);
        save(join, "tray-join");
        AboutDialog about("1234567", "Prod");
        save(about, "tray-about");
        UninstallConfirmationDialog uninstall(ignore);
        save(uninstall, "tray-uninstall");
    }

    // The open menu of an agent, or of the customer's own application.
    void takeTray(bool isOffline) {
        UnattendedUiProvider tray({"1234567", UnattendedEnvironment::Prod, isOffline});
        tray.setConnectionState(IUnattendedUiProvider::ConnectionState::Online);
        tray.credentialsStored();
        tray.sessionStateChanged(true);
        settle();
        for (auto* const window : QApplication::topLevelWidgets()) {
            auto* const menu = qobject_cast<QMenu*>(window);
            if (!menu || menu->isEmpty()) continue;
            menu->setActiveAction(menu->actions()[1]);
            save(*menu, isOffline ? "tray-menu-offline" : "tray-menu");
        }
    }

    const QDir _folder;
    const ThemeController& _theme;
    int _fileCount = 0;
};

int takePictures(char** arguments) {
    const QString folder(arguments[2]);
    const QString theme(arguments[3]);
    UiTheme::loadBuiltInTheme(theme == "dark");
    int count = 1;
    const auto application = createWindowApplication(count, arguments, arguments[4]);
    // As on a display; without one, Qt would take another font.
    QApplication::setFont(QFont("Sans Serif", QApplication::font().pointSize()));
    const ThemeController controller(UiTheme::loaded(), UiTheme::defaults());
    QApplication::setPalette(controller.palette());
    Pictures(folder, controller).takeAll();
    return 0;
}

void writeIndex(const QDir& folder, const QStringList& sets) {
    QFile file(folder.filePath("index.html"));
    if (!file.open(QIODevice::WriteOnly)) return;
    QTextStream page(&file);
    page << "<!DOCTYPE html><meta charset=\"utf-8\"><title>The customer's windows</title>\n"
            "<style>body{background:#888;font:14px sans-serif}img{margin:8px;vertical-align:top}</style>\n";
    for (const auto& set : sets) {
        page << "<h2>" << set << "</h2>\n";
        for (const auto& picture : QDir(folder.filePath(set)).entryList({"*.png"})) {
            page << "<img title=\"" << picture << "\" src=\"" << set << '/' << picture << "\">\n";
        }
    }
}

int takeAll(const QString& program, const QDir& folder, const QStringList& chosenLanguages) {
    QStringList sets;
    std::list<QProcess> running;
    bool allWell = true;
    for (const auto& theme : themes) {
        for (const auto& language : chosenLanguages) {
            for (const auto& scale : scales) {
                const auto set = theme + '-' + language + '-' + scale;
                sets.append(set);
                QDir(folder).mkpath(set);
                auto& process = running.emplace_back();
                auto environment = QProcessEnvironment::systemEnvironment();
                environment.insert("QT_QPA_PLATFORM", "offscreen");
                environment.insert("QT_SCALE_FACTOR", scale);
                environment.insert("QT_FONT_DPI", "96");
                environment.insert("QT_LOGGING_RULES", "*=false");
                process.setProcessEnvironment(environment);
                process.setProcessChannelMode(QProcess::ForwardedChannels);
                process.start(program, {"--one", folder.filePath(set), theme, language});
            }
        }
        for (auto& process : running)
            allWell = process.waitForFinished(-1) && process.exitCode() == 0 && allWell;
        running.clear();
    }
    writeIndex(folder, sets);
    return allWell ? 0 : 1;
}

} // namespace

int main(int count, char** arguments) {
    if (count == 5 && QString(arguments[1]) == "--one") return takePictures(arguments);
    const bool hasOptions =
        std::any_of(arguments, arguments + count, [](const char* each) { return *each == '-'; });
    if (count < 2 || hasOptions) return showHelp(help, count, arguments);
    QCoreApplication application(count, arguments);
    auto chosen = application.arguments().mid(2);
    if (chosen.isEmpty()) chosen = languages;
    return takeAll(QCoreApplication::applicationFilePath(), QDir(arguments[1]), chosen);
}
