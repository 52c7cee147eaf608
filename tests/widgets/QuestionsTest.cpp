#include "widgets/AppletUiProvider.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

#include "platform/system/Journal.h"
#include "support/TestMachine.h"
#include "widgets/WindowsFixture.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"

namespace {

void close(const char* kind) {
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (each->inherits(kind)) each->close();
    }
}

} // namespace

TEST_CASE_METHOD(WindowsFixture, "the service hears of every question that the customer sees") {
    std::string heard;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    windows.setQuestionsHandler([&](bool areOpen) { heard += areOpen ? "some, " : "none, "; });
    const auto happens = [&] {
        settle();
        return std::exchange(heard, {});
    };
    const auto answer = [&](const std::string& name) {
        return [&, name](bool isYes, auto...) { heard += name + (isYes ? " yes, " : " no, "); };
    };

    windows.showFileBrowserPermissionDialog("Alex", answer("files"));
    CHECK(happens() == "some, ");
    windows.showEndSessionConfirmationDialog(answer("end"));
    // The same one anew takes the former one's place.
    windows.showFileBrowserPermissionDialog("Alex", answer("files again"));
    CHECK(happens() == "some, some, ");
    close("FileBrowserPermissionDialog");
    CHECK(happens() == "files again no, some, ");
    // Any program can.
    close("EndSessionConfirmationDialog");
    CHECK(happens() == "none, ");

    // Who has asked is gone. The customer still wants to leave.
    windows.showUnattendedPermissionDialog("Alex", answer("access"));
    windows.showProxyCredentialsDialog({}, {}, "proxy", [](bool, const auto&, const auto&) {});
    windows.showEndSessionConfirmationDialog(answer("end"));
    CHECK(happens() == "some, some, some, ");
    windows.withdrawQuestions();
    CHECK(happens() == "some, ");
    close("UnattendedPermissionDialog");
    CHECK(happens() == "");
    // Nobody at the computer: the technician needs mouse and keys again.
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (each->isVisible() && each->inherits("EndSessionConfirmationDialog"))
            each->findChild<QTimer*>()->start(1);
    }
    QTest::qWait(20);
    CHECK(happens() == "end no, none, ");
    windows.withdrawQuestions();
    CHECK(happens() == "none, ");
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
    CHECK(heard.empty());
    say(common::SystemMessage::SessionEnded);
    end();
    CHECK(heard == "yes");
}

TEST_CASE_METHOD(WindowsFixture, "no service chooses the colours of a question") {
    rapidjson::Document theme;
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
    CHECK(shown("MainWindow")->palette().windowText().color() == Qt::white);
    const auto parts = shown("EndSessionConfirmationDialog")->findChildren<QWidget*>();
    CHECK(parts.size() > 2);
    for (const auto* const part : parts) CHECK(part->palette() == this->theme.palette());
}

TEST_CASE_METHOD(WindowsFixture, "pages come one at a time, none before a question, and none after a no") {
    const TestMachine machine;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    const auto pages = [] {
        settle();
        std::string opened;
        for (const auto& entry : platform::journalEntries()) opened += entry.text.back();
        return opened;
    };
    const auto answer = [](QDialogButtonBox::ButtonRole role) {
        // Sooner, nobody has read it.
        QTest::qWait(1300);
        for (auto* const each : QApplication::topLevelWidgets()) {
            auto* const box = each->isVisible() && qobject_cast<Dialog*>(each)
                                  ? each->findChild<QDialogButtonBox*>()
                                  : nullptr;
            if (!box) continue;
            for (auto* const button : box->buttons()) {
                if (box->buttonRole(button) == role) button->click();
            }
        }
    };
    windows.openUrl("https://service.test/1");
    windows.openUrl("https://service.test/2");
    CHECK(pages() == "1");
    CHECK(QTest::qWaitFor([&] { return pages() == "12"; }));
    QTest::qWait(2100);

    windows.showFileBrowserPermissionDialog("Alex", [](auto...) {});
    windows.openUrl("https://service.test/3");
    CHECK(pages() == "12");
    answer(QDialogButtonBox::AcceptRole);
    CHECK(pages() == "123");
    QTest::qWait(2100);

    windows.showFileBrowserPermissionDialog("Alex", [](auto...) {});
    windows.openUrl("https://service.test/4");
    CHECK(pages() == "123");
    answer(QDialogButtonBox::RejectRole);
    windows.openUrl("https://service.test/5");
    CHECK(pages() == "1235");
    QTest::qWait(2100);

    // Nor does one open on the way out.
    windows.showEndSessionConfirmationDialog([](bool) {});
    windows.openUrl("https://service.test/0");
    settle();
    answer(QDialogButtonBox::AcceptRole);
    QTest::qWait(2100);
    CHECK(pages() == "1235");

    // One that has not had its turn when the customer pauses has none afterwards either.
    windows.openUrl("https://service.test/6");
    windows.showAccess({true, true, true});
    windows.showAccess({true, true, false});
    windows.openUrl("https://service.test/7");
    CHECK(pages() == "12357");
}

TEST_CASE_METHOD(WindowsFixture,
                 "a proxy's question goes when the way is free, but not while somebody types") {
    bool areOpen = false, isAnswered = false;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    windows.setQuestionsHandler([&](bool are) { areOpen = are; });
    const auto ask = [&] {
        windows.showProxyCredentialsDialog({}, {}, "proxy", [&](auto...) { isAnswered = true; });
        settle();
        REQUIRE(areOpen);
    };
    ask();
    windows.withdrawProxyQuestion();
    settle();
    CHECK_FALSE(areOpen);

    ask();
    QLineEdit* entry = nullptr;
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (each->isVisible() && each->inherits("ProxyCredentialsDialog"))
            entry = each->findChild<QLineEdit*>("passwordLineEdit");
    }
    REQUIRE(entry);
    QTest::keyClicks(entry, "ge");
    // Neither because of the link, nor of another service.
    windows.withdrawProxyQuestion();
    windows.withdrawQuestions();
    QTest::qWait(1200);
    CHECK(areOpen);
    CHECK(entry->text() == "ge");
    entry->clear();
    CHECK(QTest::qWaitFor([&] { return !areOpen; }));
    CHECK_FALSE(isAnswered);
}

TEST_CASE_METHOD(WindowsFixture,
                 "a proxy's question that nobody answers makes way for who helps, and can be opened again") {
    bool areOpen = false;
    AppletUiProvider windows({true, false, helper::ApplicationType::Unattended});
    windows.setQuestionsHandler([&](bool are) { areOpen = are; });
    windows.showProxyCredentialsDialog({}, {}, "proxy", [](auto...) {});
    settle();
    REQUIRE(areOpen);
    QTimer* patience = nullptr;
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (each->isVisible() && each->inherits("ProxyCredentialsDialog"))
            patience = each->findChild<QTimer*>({}, Qt::FindDirectChildrenOnly);
    }
    REQUIRE(patience);
    patience->setInterval(1);
    QTest::qWait(50);
    // It is in nobody's way.
    CHECK(areOpen);
    interprocess::ipcmessages::TechnicianAccess access;
    access.isThere = true;
    windows.showAccess(access);
    CHECK(QTest::qWaitFor([&] { return !areOpen; }));
    for (auto* const each : QApplication::topLevelWidgets()) {
        if (auto* const offer = each->findChild<QPushButton*>("proxyQuestion")) offer->click();
    }
    settle();
    CHECK(areOpen);
}
