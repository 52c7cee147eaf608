/*
 * Drives the chat window from outside: messages, system lines and files go in through the message
 * container, and the checks read back what accessibility clients are told, how things are laid out
 * and what the handlers hear. The fixture gives each of its tests a window of its own and turns
 * the accessibility tree into a list of texts, so wording and order are checked together. Files
 * are followed by handing in changed copies of one transfer info, which the chat matches by guid.
 * Much of the layout and scrolling happens later, so tests settle or wait before they read it.
 */
#include <QClipboard>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QMessageBox>
#include <QMimeData>
#include <QScreen>
#include <QScrollBar>
#include <QTcpServer>
#include <QTextEdit>
#include <QToolButton>

#include "widgets/WindowsFixture.h"
#include "widgets/chat/ChatMessageItemWidget.h"
#include "widgets/chat/MainWindow.h"

using common::SystemMessage;
using common::SystemMessageType;

namespace {

struct ChatFixture : WindowsFixture {
    MainWindow window{theme, {true, false, helper::ApplicationType::Unattended}};
    // Taken from window, so it must stay declared below it: members are built in the order in
    // which they stand.
    IMessageContainer& chat = *window.getMessageContainer();

    // What a screen reader reads, in the order of the list.
    QStringList lines() {
        // What was just added may not be shown yet, and invisible texts are left out below.
        settle();
        QStringList texts;
        collect(*QAccessible::queryAccessibleInterface(window.findChild<ChatMessageContainerWidget*>()),
                texts);
        return texts;
    }

    // Walks the tree depth first, a parent before its children. An invisible text is not listed,
    // but its children are still visited.
    static void collect(QAccessibleInterface& item, QStringList& texts) {
        if (item.role() == QAccessible::StaticText && !item.state().invisible) {
            texts.append(item.text(QAccessible::Name));
        }
        for (int i = 0; i < item.childCount(); ++i) collect(*item.child(i), texts);
    }

    // Gives null if there is no such child, and a single one if several share the name. With
    // several files in the chat, the buttons of the newest are therefore taken from the end of
    // findChildren.
    template <typename Widget>
    Widget* find(const char* name) {
        return window.findChild<Widget*>(name);
    }
};

using Status = common::FileTransferInfo::Status;
using Problem = common::FileProblem;

// Makes a fresh offer. The whole path is also set as the name, so tests can see that only its last
// part is shown: “C:\tools\fix.exe” becomes 'fix.exe'. An empty sender stands for a file that
// leaves this computer.
common::FileTransferInfo file(const std::string& guid, const std::string& sender, const std::string& path,
                              std::int64_t size) {
    common::FileTransferInfo info;
    info.guid = guid;
    info.sender = sender;
    info.path = info.name = path;
    info.size = size;
    info.isAutoDownload = false;
    info.status = Status::New;
    return info;
}

// Works on a copy, so the caller's info stays as it was and can be the start of several steps.
// Problem and progress go back to nothing unless they are given; they do not carry over from an
// earlier step.
common::FileTransferInfo after(common::FileTransferInfo info, Status status, Problem problem = {},
                               std::int64_t progress = 0) {
    info.status = status;
    info.problem = problem;
    info.progress = progress;
    return info;
}

} // namespace

TEST_CASE_METHOD(ChatFixture, "what one person says without a break stands under one name") {
    window.show();
    chat.addMessage("Ann", "one", false, 0, true);
    chat.addMessage("Ann", "two", false, 0, true);
    // The name is the same but the side is not, so “Ann” has to be written again.
    chat.addMessage("Ann", "mine", true, 0, true);
    // Without a name the customer's own lines stand under “You”. That differs from “Ann” above, so
    // a new heading comes here, but none before the next line.
    chat.addMessage("", "also mine", true, 0, true);
    chat.addMessage("", "and this", true, 0, true);
    // A system line ends the run: the same speaker is named once more after it.
    chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionRecording, 0, {});
    chat.addMessage("", "after it", true, 0, true);
    // The other side without a name is called “Agent”.
    chat.addMessage("", "somebody", false, 0, true);
    CHECK(lines() == QStringList{"Ann", "one", "two", "Ann", "mine", "You", "also mine", "and this",
                                 "This session is being recorded.", "You", "after it", "Agent", "somebody"});
}

TEST_CASE_METHOD(ChatFixture, "markup may make words bold, and nothing else") {
    // Listens on a free port of this computer, so that an image that gets loaded would show itself
    // as a connection.
    QTcpServer server;
    REQUIRE(server.listen(QHostAddress::LocalHost));
    const auto url = "http://127.0.0.1:" + std::to_string(server.serverPort()) + "/x.png";
    window.show();
    chat.addMessage("<img src='" + url + "'>", "<b>bold</b> <img src='" + url + "'><font size=7>words</font>",
                    false, 0, true);
    chat.addMessage("<img src='" + url + "'>", "1 < 2 & 3 > 2", false, 0, true);
    // The name holds both a tag and something like a placeholder; neither may be interpreted when
    // it is put into the sentence.
    chat.addSystemMessage(SystemMessageType::Success, SystemMessage::SessionTransferred, 0,
                          {"<b>Lee</b> %0"});
    // The indexes below: 0 is the name, 1 the first text, 2 the second text, which has no heading
    // of its own as the speaker is the same, and 3 the system line.
    const auto shown = lines();
    // The blanks left around the dropped image are folded before comparing.
    CHECK(shown[1].simplified() == "bold words");
    CHECK(shown[0] == QString::fromStdString("<img src='" + url + "'>"));
    CHECK(shown[2] == "1 < 2 & 3 > 2");
    CHECK(shown[3].simplified() == "Session successfully transferred to “<b>Lee</b> %0”.");
    // Waits up to 200 ms, since a request for an image would not have to arrive at once.
    CHECK_FALSE(server.waitForNewConnection(200));
}

TEST_CASE_METHOD(ChatFixture, "no text takes long to read") {
    window.show();
    QElapsedTimer time;
    time.start();
    // Each part is repeated to at least 300,000 characters, with a single “>” behind them all. A
    // search from each “<” to that end would take about 300,000 × 300,000 / 2 = 45 billion steps.
    for (const char* const part : {"<", "<1", "<!", "&", "&#", "<b>"}) {
        std::string text;
        while (text.size() < 300'000) text += part;
        chat.addMessage("Ann", text + ">", false, 0, true);
    }
    // The time has to cover the layout as well, not only the adding.
    settle();
    // Whoever looks for the end from each sign takes minutes.
    CHECK(time.elapsed() < 20'000);
}

TEST_CASE_METHOD(ChatFixture, "no text makes the chat wider, and all of it can be reached") {
    window.show();
    const auto& list = *window.findChild<ChatMessageContainerWidget*>();
    // There is no blank in it, so it has to be broken within the word.
    chat.addMessage("Ann", std::string(300, 'x'), false, 0, true);
    chat.addMessage("Ann", std::string(1'000'000, 'w') + "\x01\x1b[31m\0 end", false, 0, true);
    chat.addMessage("Ann", "last", false, 0, true);
    settle();
    const auto bubbles = window.findChildren<ChatMessageItemWidget*>();
    // The long one is shown in passages.
    REQUIRE(bubbles.size() > 100);
    // A bubble's rect starts at its own zero, so its right edge is mapped into the list before it
    // is compared with the list's width.
    for (const auto* const bubble : bubbles) {
        CHECK(bubble->mapTo(&list, bubble->rect().bottomRight()).x() <= list.width());
    }
    // 300 letters need several lines where “last” needs one. If the text were cut off instead of
    // wrapped, both bubbles would be about equally high.
    CHECK(bubbles.first()->height() > 2 * bubbles.last()->height());
    auto* const bar = window.findChild<QScrollArea*>()->verticalScrollBar();
    // The view follows the layout with a delay, hence the waiting. The lower bound on the maximum
    // matters, too: while there is nothing to scroll, value and maximum are equal anyway.
    CHECK(QTest::qWaitFor([&] { return bar->value() == bar->maximum() && bar->maximum() > 10'000; }));
    // The region that is really seen has to be the whole bubble, so its end is not cut off at the
    // edge of the view.
    CHECK(bubbles.last()->visibleRegion().boundingRect() == bubbles.last()->rect());
}

TEST_CASE_METHOD(ChatFixture, "a message can be selected and copied") {
    window.show();
    chat.addMessage("Ann", "the code is 4711", false, 0, true);
    settle();
    auto* const bubble = window.findChild<ChatMessageItemWidget*>();
    // The point is 15 pixels from the left at half the height, which is on the first word; a
    // double click selects just that one.
    QTest::mouseDClick(bubble, Qt::LeftButton, {}, {15, bubble->height() / 2});
    QTest::keySequence(bubble, QKeySequence::Copy);
    CHECK(QGuiApplication::clipboard()->text() == "the");
    QTest::keySequence(bubble, QKeySequence::SelectAll);
    QTest::keySequence(bubble, QKeySequence::Copy);
    CHECK(QGuiApplication::clipboard()->text() == "the code is 4711");
}

TEST_CASE_METHOD(ChatFixture,
                 "the keyboard reads and copies line by line, and stays there while others write") {
    // Asks for the focus anew at each key, so a focus that has wandered off shows up in the next
    // check.
    const auto press = [](const QKeySequence& keys) {
        QTest::keySequence(QApplication::focusWidget(), keys);
    };
    // Successive checks expect different texts: a copy that did nothing would leave the former one
    // on the clipboard and be noticed.
    const auto copied = [&] {
        press(QKeySequence::Copy);
        return QGuiApplication::clipboard()->text();
    };
    window.show();
    // While no window is active there is no focus widget to send keys to, so the test must not go
    // on without it.
    REQUIRE(QTest::qWaitForWindowActive(&window));
    chat.addMessage("Ann", "the code is 4711", false, 0, true);
    chat.addMessage("Ann", "type it there", false, 0, true);
    settle();
    find<QScrollArea>("messageScrollArea")->setFocus();
    press(Qt::Key_Up);
    CHECK(copied() == "type it there");
    press(Qt::Key_Up);
    // Comes while an older line is marked. The mark has to stay on “the code is 4711”, and two
    // steps down then lead over “type it there” to this one.
    chat.addMessage("Ann", "and press OK", false, 0, true);
    settle();
    CHECK(copied() == "the code is 4711");
    press(Qt::Key_Down);
    press(Qt::Key_Down);
    CHECK(copied() == "and press OK");
    // Tab leaves the list as a whole instead of going through its lines.
    press(Qt::Key_Tab);
    CHECK(QApplication::focusWidget() == find<QToolButton>("sendFileButton"));

    // Enabled by hand, since no access has been shown in this test and a disabled button takes no
    // focus.
    find<QToolButton>("pauseSession")->setEnabled(true);
    find<QToolButton>("pauseSession")->setFocus();
    chat.addMessage("Ann", "Hello?", false, 0, true);
    settle();
    CHECK(find<QToolButton>("pauseSession")->hasFocus());
    // Blanks press buttons.
    for (const char key : {'I', ' ', 'd', 'o'}) QTest::keyClick(QApplication::focusWidget(), key);
    // The first letter has moved the focus from the button to the input, so the blank after it was
    // typed there. Had it stayed on the button, the blank would be missing here.
    CHECK(find<QTextEdit>("userInput")->toPlainText() == "I do");
}

TEST_CASE_METHOD(WindowsFixture, "who types on into a chat that takes no text presses none of its buttons") {
    MainWindow window{theme, {true, true, helper::ApplicationType::Unattended}};
    int pauses = 0;
    window.setPauseHandler([&] { ++pauses; });
    // A second window of the same program, which takes the activation away between the rounds.
    QWidget editor;
    editor.show();
    window.show();
    // With access the pause button can be pressed; without it the test would pass for the wrong
    // reason.
    window.showAccess({true});
    window.activateWindow();
    settle();
    // The second round starts with whatever focus the window restores when it is activated again,
    // which may differ from that of the first.
    for (int i = 0; i < 2; ++i) {
        REQUIRE(QTest::qWaitForWindowActive(&window));
        QTest::keyClicks(QApplication::focusWidget(), "a b c");
        editor.activateWindow();
        REQUIRE(QTest::qWaitForWindowActive(&editor));
        window.activateWindow();
    }
    // Two blanks in each “a b c” and two rounds make four chances to press the button.
    CHECK(pauses == 0);
}

TEST_CASE_METHOD(ChatFixture, "Return sends what was typed, without the blanks around it") {
    std::vector<std::string> sent;
    window.setSendMessageHandler([&](const std::string& text) { sent.push_back(text); });
    window.show();
    auto* const input = find<QTextEdit>("userInput");
    // Does not clear the input between calls: what a key leaves unsent is still there when the
    // next text is typed.
    const auto type = [&](const char* text, Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClicks(input, text);
        QTest::keyClick(input, key, modifiers);
    };
    type("  hello  ", Qt::Key_Return);
    // Nothing but blanks is not sent, so no empty entry appears in the list below.
    type("   ", Qt::Key_Return);
    // Return with Shift only breaks the line. “one” waits in the input and goes out together with
    // “two”, as one message.
    type("one", Qt::Key_Return, Qt::ShiftModifier);
    type("two", Qt::Key_Return, Qt::ControlModifier);
    // Unlike Return, Enter on the keypad sends even while Shift is held.
    type("keypad", Qt::Key_Enter, Qt::ShiftModifier | Qt::KeypadModifier);
    CHECK(sent == std::vector<std::string>{"hello", "one\ntwo", "keypad"});
    CHECK(input->toPlainText().isEmpty());
}

TEST_CASE_METHOD(ChatFixture, "a file's line follows it to every end") {
    std::vector<std::string> cancelled;
    window.show();
    const auto out = file("out", "", "/home/ann/report.pdf", 2048);
    const auto in = file("in", "Lee", "C:\\tools\\fix.exe", 2048);
    chat.addFile(out, true);
    chat.addFile(in, true);
    CHECK(lines() ==
          QStringList{"Waiting for Agent to accept...", "Incoming file transfer...\n'fix.exe' (2 KB)"});

    // In the order in which the files were added: 0 is the outgoing one, 1 the incoming one. The
    // first is shown while it waits for the other side, the second only once its transfer runs.
    const auto bars = window.findChildren<FileProgressBar*>();
    CHECK(bars[0]->isVisible());
    CHECK_FALSE(bars[1]->isVisible());
    // The later report is the smaller one. The bar keeps the highest: 512 of 2048 is 25 percent,
    // and it does not fall back to 12.
    for (const std::int64_t progress : {512, 256})
        chat.updateFile(after(out, Status::InProgress, {}, progress));
    // More than the size that was announced; the bar stops at 100 instead of showing 244.
    chat.updateFile(after(in, Status::InProgress, {}, 5000));
    // This guid was never added, so it must neither make a line nor change one.
    chat.updateFile(file("unheard of", "", "a.txt", 1));
    CHECK(lines() == QStringList{"Sending file...", "Receiving 'fix.exe' (2 KB)"});
    CHECK(bars[0]->percent() == 25);
    CHECK(bars[1]->percent() == 100);
    chat.updateFile(after(out, Status::InProgress, Problem::Cut));
    // Goes back from running to New because of the problem: the offer stands again, so the
    // customer can pick another place.
    chat.updateFile(after(in, Status::New, Problem::NoRoom));
    CHECK(lines() == QStringList{"Reconnecting...",
                                 "Incoming file transfer...\n'fix.exe' (2 KB)\nThere is not "
                                 "enough room for it there. Choose another place."});
    CHECK(find<QPushButton>("downloadButton")->isVisible());

    // Only one at a time goes out, beside what the technician fetches.
    find<QToolButton>("sendFileButton")->click();
    CHECK(window.findChild<QMessageBox*>()->text() == "Only one file can be sent at a time.");
    // Deleted at once, so that the next search for a message box finds the question about
    // cancelling and not this one.
    delete window.findChild<QMessageBox*>();

    // A session that goes on has its files before anybody listens.
    chat.setFileCancelHandler([&](const std::string& guid) { cancelled.push_back(guid); });
    find<QToolButton>("cancelButton")->click();
    // The box may be deleted once it is answered; a QPointer then becomes null instead of
    // dangling.
    QPointer question = window.findChild<QMessageBox*>();
    question->button(QMessageBox::Yes)->click();
    CHECK(cancelled == std::vector<std::string>{"out"});
    // The handler above merely notes the guid, so the test has to report the outcome itself.
    chat.updateFile(after(out, Status::Cancelled));
    auto saved = after(in, Status::Finished);
    // Saved under another name than it was offered. The line about the end takes its name from
    // here, while the info's name still holds the old one.
    saved.path = "/home/ann/fix (2).exe";
    chat.updateFile(saved);
    // A size of 0 is a valid file and reads “< 1 KB”.
    const auto third = file("third", "", "a.txt", 0);
    chat.addFile(third, true);
    chat.updateFile(after(third, Status::Failed, Problem::Changed));
    // Lacks room like the other incoming file, but with the status Failed. That is an end, so the
    // line does not ask for another place.
    const auto automatic = file("automatic", "Lee", "b.txt", 0);
    chat.addFile(automatic, true);
    chat.updateFile(after(automatic, Status::Failed, Problem::NoRoom));
    // What comes late takes no end back.
    chat.updateFile(in);
    // Each file keeps a single line, which its later states have rewritten.
    CHECK(lines() ==
          QStringList{"File transfer was cancelled by You\n'report.pdf' (2 KB)",
                      "'fix (2).exe' (2 KB) received.",
                      "Failed to send 'a.txt' (< 1 KB).\nThe file was changed while it was being sent.",
                      "Failed to receive 'b.txt' (< 1 KB).\nThere is not enough room for it there."});

    auto fetched = file("fetched", "", "log.txt", 2048);
    // Requested means that the technician fetches it. It goes out as well, but does not count as
    // the customer's one file.
    fetched.transferType = common::TransferType::Requested;
    chat.addFile(fetched, true);
    CHECK(lines().last() == "The Agent is fetching a file.");
    // This time the button opens the file dialog, although a transfer is going on.
    find<QToolButton>("sendFileButton")->click();
    auto* const dialog = window.findChild<QFileDialog*>();
    REQUIRE(dialog);
    std::string sent;
    // Set while the dialog is already open: the handler is looked up when a file is chosen, not
    // when the dialog is made.
    window.setSendFileHandler([&](const auto& path) { sent = path; });
    // Emits the dialog's signal directly, so the file need not exist.
    dialog->fileSelected("/home/ann/debts.txt");
    CHECK(sent == "/home/ann/debts.txt");
    dialog->close();

    // That one stops at once.
    window.findChildren<QToolButton*>("cancelButton").last()->click();
    CHECK(cancelled == std::vector<std::string>{"out", "fetched"});
    chat.updateFile(after(fetched, Status::Cancelled));
    // A new guid makes it another transfer; with the old one the update would meet the line that
    // was already cancelled.
    fetched.guid = "got";
    chat.addFile(fetched, true);
    chat.updateFile(after(fetched, Status::Finished));
    CHECK(lines().last() == "The Agent has fetched 'log.txt' (2 KB).");

    // The windows began after its end.
    chat.addFile(after(file("former", "Lee", "old.txt", 2048), Status::Finished), true);
    CHECK(lines().last() == "'old.txt' (2 KB) received.");
    // The last of these buttons belongs to the file just added. It has already ended, so there is
    // nothing to accept.
    CHECK_FALSE(window.findChildren<QPushButton*>("downloadButton").last()->isVisible());

    // Who says yes after the end hears what has become of it.
    const auto last = file("last", "", "log.txt", 2048);
    chat.addFile(last, true);
    settle();
    window.findChildren<QToolButton*>("cancelButton").last()->click();
    question = window.findChildren<QMessageBox*>().last();
    chat.updateFile(after(last, Status::Finished));
    CHECK(lines().last() == "'log.txt' (2 KB) sent.");
    question->button(QMessageBox::Yes)->click();
    // The yes came after the end, so no third guid is added.
    CHECK(cancelled == std::vector<std::string>{"out", "fetched"});
    CHECK(window.findChildren<QMessageBox*>().last()->text() == "'log.txt' (2 KB) sent.");
}

TEST_CASE_METHOD(ChatFixture,
                 "a file that needs another place has its button in sight, wherever the mouse is") {
    window.show();
    const auto in = file("in", "Lee", "fix.exe", 2048);
    chat.addFile(in, true);
    chat.updateFile(after(in, Status::InProgress));
    settle();
    const auto* const cancel = find<QToolButton>("cancelButton");
    // Puts the pointer on the file's own line, which is about to grow by the text of the problem
    // and the download button.
    QCursor::setPos(cancel->mapToGlobal(cancel->rect().center()));
    // The window hears of the new position by an event, so the test goes on only when the button
    // knows of the mouse.
    REQUIRE(QTest::qWaitFor([&] { return cancel->underMouse(); }));
    chat.updateFile(after(in, Status::New, Problem::NoRoom));
    settle();
    const auto* const download = find<QPushButton>("downloadButton");
    // The whole button has to be within the view; a line that grew downwards past the edge would
    // fail here.
    CHECK(download->visibleRegion().boundingRect() == download->rect());
}

TEST_CASE_METHOD(ChatFixture, "however long a file's name is, its ending is seen") {
    window.show();
    // One name has no place to break it, the other puts 200 blanks before its ending. Cut off at
    // the end, the second would read as “invoice.pdf”.
    for (const auto& name :
         {std::string(200, 'x') + ".exe", "invoice.pdf" + std::string(200, ' ') + ".exe"}) {
        // The name serves as guid, too, which makes the two separate files.
        chat.addFile(file(name, "Lee", name, 2048), true);
        const auto shown = lines().last();
        INFO(shown.toStdString());
        CHECK(shown.endsWith(".exe' (2 KB)"));
        // The names have more than 200 characters, so they must have been shortened somewhere
        // before the ending.
        CHECK(shown.size() < 80);
    }
}

TEST_CASE_METHOD(ChatFixture, "the pause button shows whom it stops, and tells of each click once") {
    // Nobody looks at the screen.
    interprocess::ipcmessages::TechnicianAccess access{true};
    std::vector<bool> pauses;
    // Plays the other end: it turns the refusal round and shows the new state from within the
    // click. If showing it pressed the button again, there would be more entries than clicks.
    window.setPauseHandler([&] {
        access.isRefused = !access.isRefused;
        pauses.push_back(access.isRefused);
        window.showAccess(access);
    });
    window.show();
    auto* const button = find<QToolButton>("pauseSession");
    // Disabled until somebody has access, as there is nothing to pause before.
    CHECK_FALSE(button->isEnabled());
    window.showAccess(access);
    button->click();
    CHECK(button->text() == "Resume Sharing");
    // A reader would say that the sharing is resumed.
    const auto state = QAccessible::queryAccessibleInterface(button)->state();
    CHECK_FALSE((state.pressed || state.checked));
    button->click();
    CHECK(button->text() == "Pause Sharing");
    CHECK(pauses == std::vector<bool>{true, false});

    // Leaves the sharing paused, so the next step ends an access in that state: the text has to go
    // back to “Pause Sharing”, and the button is disabled.
    button->click();
    window.showAccess({});
    CHECK(button->text() == "Pause Sharing");
    CHECK_FALSE(button->isEnabled());
}

TEST_CASE_METHOD(ChatFixture,
                 "every button that is only an icon has a name, and a file's say for which it is") {
    window.show();
    chat.addFile(file("in", "Lee", "fix.exe", 2048), true);
    settle();
    // Includes the hidden buttons, such as those that appear only in certain states.
    for (auto* const button : window.findChildren<QAbstractButton*>()) {
        INFO(button->objectName().toStdString());
        const auto& said = *QAccessible::queryAccessibleInterface(button);
        CHECK_FALSE(said.text(QAccessible::Name).isEmpty());
        const bool isForFile =
            button->objectName() == "downloadButton" || button->objectName() == "cancelButton";
        // Compared with the flag, this checks both directions: a file's buttons name the file, and
        // the other buttons do not.
        CHECK(said.text(QAccessible::Description).contains("fix.exe") == isForFile);
    }
}

TEST_CASE_METHOD(ChatFixture, "the newest line is in sight, unless the customer reads an older one") {
    window.show();
    auto* const bar = window.findChild<QScrollArea*>()->verticalScrollBar();
    for (int i = 0; i < 100; ++i) chat.addMessage("Ann", "line " + std::to_string(i), false, 0, true);
    CHECK(QTest::qWaitFor([&] { return bar->maximum() > 1000 && bar->value() == bar->maximum(); }));
    // What was there may grow late, and the window may shrink.
    window.resize(400, 450);
    settle();
    CHECK(bar->value() == bar->maximum());
    // One line grows to 5,000 characters. That pushes the end of the list down without any new
    // line, and the view has to follow.
    window.findChild<ChatText*>()->setText(QString("long text ").repeated(500));
    settle();
    CHECK(bar->value() == bar->maximum());
    // The last of the lines is shown once more, a tenth of a second after it came.
    QTest::qWait(200);
    bar->setValue(10);
    window.resize(400, 500);
    settle();
    // Exactly 10 and not merely away from the end: the line that is being read must not move when
    // the window grows.
    CHECK(bar->value() == 10);
}

TEST_CASE_METHOD(ChatFixture, "who wants to write finds a chat that was left outside of the screen") {
    window.openToWrite();
    settle();
    const auto screen = QGuiApplication::primaryScreen()->geometry();
    // 500 pixels beyond the bottom right corner in both directions, so no part of it is left on
    // that screen.
    window.move(screen.bottomRight() + QPoint(500, 500));
    settle();
    // The window is already open here, so this call has to bring it back as well and not only the
    // first one.
    window.openToWrite();
    settle();
    // The frame counts with its title bar, since without that in sight the customer could not move
    // the window.
    CHECK(screen.contains(window.frameGeometry()));
}

TEST_CASE_METHOD(ChatFixture, "a screen reader says what is new, and not what was there before") {
    window.show();
    const auto now = QDateTime::currentMSecsSinceEpoch();
    // Reads the latest announcement and empties it, so each check sees only what came after the
    // one before.
    const auto said = [&] {
        settle();
        auto* const announcement = window.findChild<Announcement*>();
        const auto text = announcement->accessibleName();
        announcement->setAccessibleName({});
        return text.toStdString();
    };
    // The last argument tells what was there before: with true nothing is read out.
    chat.addMessage("Ann", "said before", false, now, true);
    // System messages have no such argument; their time decides. This one is a minute old and
    // stays silent, while the one below, of this moment, is read out.
    chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionRecording, now - 60'000, {});
    // New, but the customer's own, so it is not read back to them.
    chat.addMessage("", "my own", true, now, false);
    CHECK(said() == "");
    // The tags must be gone from the spoken text, just as they are from the chat.
    chat.addMessage("Ann", "<b>Hello</b>", false, now, false);
    CHECK(said() == "“Ann” messaged you:\nHello");
    chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionRecordingStopped, now, {});
    CHECK(said() == "This session is no longer being recorded.");
    chat.addFile(file("1", "Ann", "fix.exe", 2048), false);
    CHECK(said() == "“Ann” sent you a file:\n'fix.exe' (2 KB)");
    // A newly made info is enough, as the line is found by its guid “1”.
    chat.updateFile(after(file("1", "Ann", "fix.exe", 2048), Status::Finished));
    CHECK(said() == "'fix.exe' (2 KB) received.");
}

TEST_CASE_METHOD(ChatFixture,
                 "while the link is cut the customer writes on, and each cut stays in the chat") {
    window.show();
    auto* const input = find<QTextEdit>("userInput");
    const auto now = QDateTime::currentMSecsSinceEpoch();
    chat.addMessage("Ann", "Hello", false, now, false);
    for (int cuts = 1; cuts <= 2; ++cuts) {
        // Each round goes through the same order: the line about the cut, the loss of the link,
        // the line about reconnecting.
        chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionDisconnected, now, {});
        window.setConnected(false);
        chat.addSystemMessage(SystemMessageType::Success, SystemMessage::SessionReconnecting, now, {});
        settle();
        CHECK(input->isEnabled());
        CHECK(input->placeholderText() == "Reconnecting...");
        window.setConnected(true);
        settle();
        // The second cut adds a line of its own and does not replace the first, so the count is 1
        // after the first round and 2 after the second.
        CHECK(lines().count("Session temporarily suspended due to connection issues.") == cuts);
        CHECK(lines().last() == "Session reconnecting...");
        // This is only announced and makes no line; the last one in the chat is still that about
        // reconnecting.
        CHECK(window.findChild<Announcement*>()->accessibleName() == "Session connected.");
        CHECK(input->placeholderText() == "Enter your message here");
    }
}

TEST_CASE_METHOD(ChatFixture, "what is in the way takes the former one's place") {
    window.show();
    // Settles after each message, so that each is really shown before the next takes its place.
    const auto tell = [&](SystemMessage message) {
        chat.addSystemMessage(SystemMessageType::Alert, message, 0, {});
        settle();
    };
    tell(SystemMessage::NoNetwork);
    tell(SystemMessage::ProxyForbids);
    CHECK(lines().size() == 1);
    CHECK(lines().last().startsWith("This network blocks"));
    // Replaces the line even though the obstacle is of another kind: three messages leave one
    // line.
    tell(SystemMessage::SupportKeyUnknown);
    CHECK(lines().size() == 1);
    CHECK(lines().last().startsWith("This support key is no longer valid."));
}

TEST_CASE_METHOD(ChatFixture,
                 "once the session is over, the customer reads what was lost, and writes no more") {
    window.show();
    const auto report = file("out", "", "report.pdf", 2048);
    chat.addFile(report, false);
    chat.addMessage("Ann", "Goodbye", false, 0, false);
    CHECK(find<QTextEdit>("userInput")->isEnabled());
    // The file was added before “Goodbye”, but its failure is expected below that, so the customer
    // finds it at the end of the chat.
    chat.updateFile(after(report, Status::Failed, Problem::Lost));
    // The end of the session has to bring the window back, as the customer would not read there
    // what was lost otherwise.
    window.showMinimized();
    chat.addSystemMessage(SystemMessageType::Alert, SystemMessage::SessionEnded, 0, {});
    CHECK(QTest::qWaitFor([&] { return !window.isMinimized(); }));
    CHECK(lines() ==
          QStringList{"Ann", "Goodbye", "Failed to send 'report.pdf' (2 KB).", "Session disconnecting..."});
    CHECK_FALSE(find<QTextEdit>("userInput")->isEnabled());
}

TEST_CASE_METHOD(ChatFixture, "a line that is not in the chat yet stands below it, once") {
    window.show();
    chat.showUnsentLines({"is it working?"});
    // Most are back before anybody looks.
    CHECK(lines().isEmpty());
    // Shown only after a delay, and then under “You” like any line of the customer.
    CHECK(QTest::qWaitFor([&] { return lines() == QStringList{"You", "is it working?"}; }));
    // A message that arrives meanwhile goes above the unsent line, which stays the lowest.
    chat.addMessage("Ann", "I look at it", false, 0, false);
    CHECK(lines() == QStringList{"Ann", "I look at it", "You", "is it working?"});
    // The line now comes back as a real message, and only the next call takes it off the unsent
    // ones. In the end it stands there once.
    chat.addMessage("", "is it working?", true, 0, false);
    chat.showUnsentLines({});
    CHECK(lines() == QStringList{"Ann", "I look at it", "You", "is it working?"});
}

TEST_CASE_METHOD(ChatFixture, "what is half written goes to the next windows, before what is typed there") {
    std::vector<std::string> kept;
    const auto keep = [&](const std::string& text) { kept.push_back(text); };
    auto* const input = find<QTextEdit>("userInput");
    // It comes before the window, and is seen as a whole.
    window.keepDraft(std::string(30, 'w') + ' ' + std::string(30, 'w') + ' ' + std::string(30, 'w'), keep);
    window.show();
    settle();
    // The three words of 30 letters do not fit beside each other, so the input has to grow with
    // its text.
    CHECK(input->height() > 3 * input->fontMetrics().height());
    input->clear();
    QTest::keyClicks(input, "d!");
    // Put in front of what is already typed: “half a wor” and “d!” become “half a word!”.
    window.keepDraft("half a wor", keep);
    CHECK(input->toPlainText() == "half a word!");
    // The text changed several times, yet one entry is kept, the latest: changes are gathered
    // before they are handed on.
    CHECK(QTest::qWaitFor([&] { return kept == std::vector<std::string>{"half a word!"}; }));
    // Sending empties the input, and the empty text is kept as well, or the sent one would come
    // back as a draft.
    QTest::keyClick(input, Qt::Key_Return);
    CHECK(QTest::qWaitFor([&] { return kept.back().empty(); }));
}

TEST_CASE_METHOD(WindowsFixture, "without a chat its window is never seen") {
    MainWindow window(theme, {false, false, helper::ApplicationType::Attended});
    window.showAndRaise();
    // A new message must not bring up the window either.
    window.getMessageContainer()->addMessage("Ann", "hello", false, 0, false);
    settle();
    CHECK_FALSE(window.isVisible());
    // Even a direct call of show leaves it hidden, so callers need not ask first whether there is
    // a chat.
    window.show();
    CHECK_FALSE(window.isVisible());
}
