/*
 * Calls AppletUiProvider directly, plays the customer by closing, typing, clicking and letting
 * timers run out, and compares what the callbacks report. These append words to a string or set a
 * flag, so that a test sees what was heard and, with a string, in which order. findQuestion picks
 * the dialog on the screen. Where a result may need pending events, settle or a wait comes before
 * the comparison.
 */
#include "widgets/AppletUiProvider.h"

#include <algorithm>

#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

#include "platform/system/Journal.h"
#include "support/TestMachine.h"
#include "widgets/WindowsFixture.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"

namespace {

// The one on the screen.
QWidget* findQuestion(const char* kind) {
    const auto all = QApplication::topLevelWidgets();
    const auto isShown = [&](const auto* each) {
        return each->isVisible() && qobject_cast<const Dialog*>(each);
    };
    // No visible dialog, or two of them, ends the test here, so each call also checks that
    // questions come one at a time. The kind is a class name, and inherits() accepts classes
    // derived from it as well.
    REQUIRE(std::count_if(all.begin(), all.end(), isShown) == 1);
    auto* const question = *std::find_if(all.begin(), all.end(), isShown);
    REQUIRE(question->inherits(kind));
    return question;
}

} // namespace

TEST_CASE_METHOD(WindowsFixture, "the service hears of every question that the customer sees") {
    std::string heard;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    windows.setQuestionsHandler([&](bool areOpen) { heard += areOpen ? "some, " : "none, "; });
    // Hands over what was heard since the last call and empties it, so that each comparison covers
    // one step.
    const auto happens = [&] {
        settle();
        return std::exchange(heard, {});
    };
    // The name is copied because the callback runs after this function has returned. The open
    // parameter list also fits callbacks that get more than the yes or no.
    const auto answer = [&](const std::string& name) {
        return [&, name](bool isYes, auto...) { heard += name + (isYes ? " yes, " : " no, "); };
    };

    windows.showFileBrowserPermissionDialog("Alex", answer("files"));
    CHECK(happens() == "some, ");
    // The same once more is one question, and its answer goes to the latest request.
    const auto* const question = findQuestion("FileBrowserPermissionDialog");
    windows.showFileBrowserPermissionDialog("Alex", answer("files again"));
    CHECK(happens() == "");
    CHECK(findQuestion("FileBrowserPermissionDialog") == question);
    // One at a time, and what the customer wants comes first.
    windows.showUnattendedPermissionDialog("Alex", answer("access"));
    // Both requests are reported although a question is open already, hence "some" twice. This one
    // goes in front of the file question, which comes back once it is closed.
    windows.showEndSessionConfirmationDialog(answer("end"));
    CHECK(happens() == "some, some, ");
    findQuestion("EndSessionConfirmationDialog")->close();
    CHECK(happens() == "end no, some, ");
    // Closing counts as a no. The first callback, "files", is never heard, because the repeated
    // request has put its own in its place. "some" follows since the question about access still
    // waits.
    findQuestion("FileBrowserPermissionDialog")->close();
    CHECK(happens() == "files again no, some, ");
    // Another technician has taken over.
    windows.showUnattendedPermissionDialog("Ben", answer("access for Ben"));
    CHECK(happens() == "some, ");
    // Ben's request has replaced the one from Alex, which goes without an answer: a single close
    // leads to "none".
    findQuestion("UnattendedPermissionDialog")->close();
    CHECK(happens() == "access for Ben no, none, ");

    // Who has asked is gone. The customer still wants to leave.
    windows.showUnattendedPermissionDialog("Alex", answer("access"));
    windows.showProxyCredentialsDialog({}, "proxy", [](bool, const auto&, const auto&) {});
    windows.showEndSessionConfirmationDialog(answer("end"));
    CHECK(happens() == "some, some, some, ");
    // The question about access goes without "access no" being heard. The one about the end stays,
    // so the report is still "some".
    windows.withdrawQuestions();
    CHECK(happens() == "some, ");
    // Nobody at the computer: the technician needs mouse and keys again.
    findQuestion("EndSessionConfirmationDialog")->findChild<QTimer*>()->start(1);
    QTest::qWait(20);
    CHECK(happens() == "end no, none, ");
}

TEST_CASE_METHOD(WindowsFixture, "nobody is asked whether to end what is over") {
    std::string heard;
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    const auto end = [&] {
        windows.showEndSessionConfirmationDialog([&](bool isYes) { heard += isYes ? "yes" : "no"; });
        settle();
    };
    auto& chat = *windows.getChatWindow()->getMessageContainer();
    const auto say = [&](common::SystemMessage message) {
        chat.addSystemMessage(common::SystemMessageType::Alert, message, 0, {});
        settle();
    };
    // That one may come back.
    say(common::SystemMessage::NoNetwork);
    end();
    // Nothing is heard yet, because the question is open and waits for the customer.
    CHECK(heard.empty());
    say(common::SystemMessage::SessionEnded);
    end();
    // The yes comes without anybody pressing a button, and just once, although both requests write
    // to the same string.
    CHECK(heard == "yes");
}

TEST_CASE_METHOD(WindowsFixture, "no service chooses the colours of a question") {
    rapidjson::Document theme;
    // readJson returns something that counts as false when it succeeds.
    REQUIRE_FALSE(persistence::readJson(R"([{"type":"color","name":"Chat.ButtonForeground","value":"ffffff"},
                                            {"type":"color","name":"Chat.WindowBackground","value":"003366"}])",
                                        theme));
    REQUIRE(UiTheme::loadTheme(theme));
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    settle();
    windows.showEndSessionConfirmationDialog([](bool) {});
    const auto shown = [](const char* name) {
        const auto all = QApplication::topLevelWidgets();
        const auto found =
            std::find_if(all.begin(), all.end(), [&](const auto* each) { return each->inherits(name); });
        REQUIRE(found != all.end());
        return *found;
    };
    // Makes sure that the service's colours are in use at all. Otherwise the comparison of the
    // dialog below would prove nothing.
    CHECK(shown("MainWindow")->palette().windowText().color() == Qt::white);
    const auto parts = shown("EndSessionConfirmationDialog")->findChildren<QWidget*>();
    CHECK(parts.size() > 2);
    // The local theme is the JSON document and hides the fixture's member of that name, hence
    // this->.
    for (const auto* const part : parts) CHECK(part->palette() == this->theme.palette());
}

TEST_CASE_METHOD(WindowsFixture, "one page opens every two seconds, and none after a no") {
    const TestMachine machine;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    const auto open = [&](const std::string& address) {
        windows.openUrl(address);
        settle();
        // The last character stands for the address: "13" means pages 1 and 3, in that order.
        // Earlier entries stay in the journal, so each result covers the whole test so far.
        std::string opened;
        for (const auto& entry : platform::journalEntries()) opened += entry.text.back();
        return opened;
    };
    CHECK(open("file:///etc/0") == "");
    CHECK(open("https://service.test/1") == "1");
    // Too soon after the first, this page is dropped and not put off: it is still missing after
    // the wait below. The file address before them didn't start the two seconds, or page 1 would
    // not have opened.
    CHECK(open("https://service.test/2") == "1");
    QTest::qWait(2100);
    CHECK(open("https://service.test/3") == "13");
    // Lets the two seconds pass, so that it is the refusal and not the time that keeps page 4 from
    // opening.
    QTest::qWait(2100);
    interprocess::ipcmessages::TechnicianAccess access;
    access.isThere = access.isRefused = true;
    windows.showAccess(access);
    CHECK(open("https://service.test/4") == "13");
}

TEST_CASE_METHOD(WindowsFixture,
                 "a proxy's question goes when the way is free, but not while somebody types") {
    bool areOpen = false, isAnswered = false;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    windows.setQuestionsHandler([&](bool are) { areOpen = are; });
    const auto ask = [&] {
        windows.showProxyCredentialsDialog({}, "proxy", [&](auto...) { isAnswered = true; });
        settle();
        REQUIRE(areOpen);
    };
    ask();
    windows.withdrawProxyQuestion();
    settle();
    CHECK_FALSE(areOpen);

    ask();
    auto* const entry = findQuestion("ProxyCredentialsDialog")->findChild<QLineEdit*>("passwordLineEdit");
    // This text makes the difference: the untouched question above went at the first withdrawal,
    // while this one has to outlast both kinds.
    QTest::keyClicks(entry, "ge");
    // Neither because of the link, nor of another service.
    windows.withdrawProxyQuestion();
    windows.withdrawQuestions();
    settle();
    CHECK(areOpen);
    CHECK(entry->text() == "ge");
    // The flag is never set back, so this covers the first question too: to withdraw it is not to
    // answer it.
    CHECK_FALSE(isAnswered);
    entry->window()->close();
    CHECK(isAnswered);
    CHECK_FALSE(areOpen);
}

TEST_CASE_METHOD(WindowsFixture,
                 "a proxy's question that nobody answers makes way for who helps, and can be opened again") {
    bool areOpen = false;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    windows.setQuestionsHandler([&](bool are) { areOpen = are; });
    windows.showProxyCredentialsDialog({}, "proxy", [](auto...) {});
    settle();
    REQUIRE(areOpen);
    auto* const question = findQuestion("ProxyCredentialsDialog");
    // Looks at direct children only, or a timer inside one of the dialog's widgets might be found
    // instead. Setting the interval of a running timer starts it anew.
    question->findChild<QTimer*>({}, Qt::FindDirectChildrenOnly)->setInterval(1);
    QTest::qWait(50);
    // It is in nobody's way.
    CHECK(areOpen);
    interprocess::ipcmessages::TechnicianAccess access;
    access.isThere = true;
    windows.showAccess(access);
    // The question closes by its timer and not within showAccess, so this polls until it has gone.
    CHECK(QTest::qWaitFor([&] { return !areOpen; }));
    // Looks for the button in whatever window has it. If none does, nothing is clicked and the
    // last check fails.
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (auto* const offer = each->findChild<QPushButton*>("proxyQuestion")) offer->click();
    }
    settle();
    CHECK(areOpen);
}

TEST_CASE_METHOD(WindowsFixture,
                 "a pause, or its end, leaves no question whether the technician may control") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    interprocess::ipcmessages::TechnicianAccess access;
    access.isThere = true;
    // Runs the test for both cases: with access refused the click ends the pause, otherwise it
    // starts one.
    access.isRefused = GENERATE(true, false);
    windows.showAccess(access);
    std::string heard;
    windows.setPauseHandler([&](bool isPaused) { heard += isPaused ? "pause" : "end"; });
    windows.showRemoteControlPermissionDialog("Anna", true, [&](auto...) { heard += "answer"; });
    settle();
    // Called for its checks alone. The question has to be up before the button is clicked, or its
    // absence later would mean nothing.
    findQuestion("RemoteControlPermissionDialog");
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (auto* const button = each->findChild<QPushButton*>("pauseButton")) button->click();
    }
    for (const auto* const each : QApplication::topLevelWidgets())
        CHECK_FALSE((each->isVisible() && each->inherits("PermissionDialog")));
    // The exact match also rules out "answer": the question goes without its callback being
    // called.
    CHECK(heard == (access.isRefused ? "end" : "pause"));
}
