#include "test-port/Windows.h"

#include <chrono>
#include <set>
#include <string>
#include <utility>

#include <QApplication>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTimer>
#include <QWindow>

#include "test-port/TestPort.h"
#include "widgets/chat/ChatMessageItemWidget.h"

namespace testport {

using namespace interprocess::ipcmessages;

namespace {

using namespace std::chrono_literals;

// Presses a button of a question until the question closes: a yes counts only after half a second. A question
// that is not on the screen gets no answer.
void press(const char* dialog, QDialogButtonBox::ButtonRole role, int attempts) {
    for (const auto* const window : QApplication::topLevelWidgets()) {
        if (!window->inherits(dialog) || !window->isVisible() || !window->windowHandle()->isExposed())
            continue;
        const auto* const box = window->findChild<QDialogButtonBox*>();
        for (auto* const button : box->buttons()) {
            if (box->buttonRole(button) != role) continue;
            button->click();
            if (!window->isVisible()) return;
        }
    }
    if (attempts > 0) QTimer::singleShot(50ms, qApp, [=] { press(dialog, role, attempts - 1); });
}

// How many lines of the chat contain the text, and how many different ones.
std::pair<std::size_t, std::size_t> countLines(const QString& text) {
    std::size_t count = 0;
    std::set<QString> different;
    for (const auto* const window : QApplication::topLevelWidgets()) {
        for (const auto* const line : window->findChildren<ChatMessageItemWidget*>()) {
            if (!line->text().contains(text)) continue;
            ++count;
            different.insert(line->text());
        }
    }
    return {count, different.size()};
}

} // namespace

Windows::Windows(IAppletUiProvider& windows) : _windows(windows) {
    auto& port = TestPort::instance();
    port.on<ChangeMockUiAnswer>(
        [this](const ChangeMockUiAnswer& change) { _answers[change.component] = change.answer; });
    port.on<EndSessionRequest>([this](const EndSessionRequest&) {
        if (_closeable) _closeable->close(solvane::ui::UiCloseType::EndSession);
    });
    // The test sends a text, and gets it back with the two numbers.
    port.on<CheckPointReached>([](const CheckPointReached& question) {
        const auto [count, different] = countLines(QString::fromStdString(question.checkPoint));
        TestPort::instance().tell(CheckPointReached{question.checkPoint + ' ' + std::to_string(count) + ' ' +
                                                    std::to_string(different)});
    });
}

void Windows::setCloseable(Closeable* closeable) {
    _closeable = closeable;
    _windows.setCloseable(closeable);
}

void Windows::answer(Question question, const char* dialog) {
    constexpr int attempts = 100;
    const auto found = _answers.find(question);
    if (found == _answers.end()) return;
    const auto role = found->second ? QDialogButtonBox::AcceptRole : QDialogButtonBox::RejectRole;
    // Queued, so that the window is made first.
    QMetaObject::invokeMethod(
        qApp, [=] { press(dialog, role, attempts); }, Qt::QueuedConnection);
}

void Windows::showFileBrowserPermissionDialog(const std::string& agentName,
                                              std::function<void(bool allowed, bool timedOut)> onResult) {
    _windows.showFileBrowserPermissionDialog(agentName, std::move(onResult));
    answer(Question::Files, "FileBrowserPermissionDialog");
}

void Windows::showEndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult) {
    _windows.showEndSessionConfirmationDialog(std::move(onResult));
    answer(Question::EndOfSession, "EndSessionConfirmationDialog");
}

} // namespace testport
