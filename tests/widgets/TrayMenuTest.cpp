#include <QClipboard>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>

#include "widgets/WindowsFixture.h"
#include "widgets/tray/UnattendedUiProvider.h"

namespace {

using State = IUnattendedUiProvider::ConnectionState;

struct TrayFixture : WindowsFixture {
    // What the menu has, with "-" for a line and brackets around what is grey.
    static QStringList menu() {
        settle();
        QStringList entries;
        for (const auto* const entry : find<QMenu>()->actions()) {
            if (!entry->isVisible()) continue;
            entries += entry->isSeparator() ? "-"
                       : entry->isEnabled() ? entry->text()
                                            : '(' + entry->text() + ')';
        }
        return entries;
    }
    static void choose(const QString& text) {
        settle();
        for (auto* const entry : find<QMenu>()->actions()) {
            if (entry->text() == text) return entry->trigger();
        }
        FAIL("no such entry: " << text.toStdString());
    }
    template <typename Window>
    static Window* find() {
        for (auto* const window : QApplication::topLevelWidgets()) {
            if (auto* const found = qobject_cast<Window*>(window)) return found;
        }
        FAIL("there is no such window");
        return nullptr;
    }
};

struct Agent final : solvane::unattended::IViewDelegate {
    void storeCredentials(const std::wstring&, const std::wstring&) override { heard += "store"; }
    void revokeCredentials() override { heard += "revoke"; }
    void joinSession(const std::string& key) override { heard += QString::fromStdString("join " + key); }
    void uninstall() override { heard += "uninstall"; }

    QStringList heard;
};

} // namespace

TEST_CASE_METHOD(TrayFixture, "the tray's menu shows what the agent has told, however early") {
    UnattendedUiProvider tray({"acme", UnattendedEnvironment::Prod, false});
    SECTION("nothing yet") {
        CHECK(menu() ==
              QStringList{"(Status: Offline)", "About", "Store autologin credentials...", "-", "Uninstall"});
        tray.setConnectionState(State::Reconnecting);
        CHECK(menu().front() == "(Status: Reconnecting...)");
        tray.setConnectionState(static_cast<State>(7));
        CHECK(menu().front() == "(Status: )");
    }
    SECTION("before there was a menu") {
        tray.setConnectionState(State::Online);
        tray.credentialsStored();
        CHECK(menu() == QStringList{"(Status: Online)", "About", "Change autologin credentials...",
                                    "Revoke autologin credentials", "-", "Uninstall"});
        tray.credentialsRevoked();
        CHECK(menu().size() == 5);
    }
}

TEST_CASE_METHOD(TrayFixture, "the customer's own application has sessions to join, one at a time") {
    UnattendedUiProvider tray({"acme", UnattendedEnvironment::Prod, true});
    tray.sessionStateChanged(true);
    CHECK(menu() ==
          QStringList{"About", "Store autologin credentials...", "(Join a Session)", "-", "Uninstall"});
    tray.sessionStateChanged(false);
    CHECK(menu()[2] == "Join a Session");
    // Nobody would act on it.
    choose("Join a Session");
    for (const auto* const window : QApplication::topLevelWidgets()) CHECK_FALSE(window->isVisible());

    Agent agent;
    tray.setDelegate(&agent);
    choose("Join a Session");
    auto* const dialog = find<JoinASessionDialog>();
    auto* const key = dialog->findChild<QLineEdit*>("supportKeyLineEdit");
    auto* const ok = dialog->findChild<QPushButton*>("confirmButton");
    key->setText("123-45");
    ok->click();
    CHECK(dialog->isVisible());
    CHECK(agent.heard.isEmpty());
    key->setText("123-456-789");
    ok->click();
    CHECK_FALSE(dialog->isVisible());
    CHECK(key->text() == "--");

    choose("Uninstall");
    find<UninstallConfirmationDialog>()->reject();
    choose("Revoke autologin credentials");
    choose("Uninstall");
    find<UninstallConfirmationDialog>()->accept();
    CHECK(agent.heard == QStringList{"join 123456789", "revoke", "uninstall"});
    tray.setDelegate(nullptr);
}

TEST_CASE_METHOD(TrayFixture, "the tray's question for a proxy's password goes when the agent is online") {
    UnattendedUiProvider tray({"acme", UnattendedEnvironment::Prod, false});
    bool isAnswered = false;
    const auto isOpen = [] {
        settle();
        const auto windows = QApplication::topLevelWidgets();
        return std::any_of(windows.begin(), windows.end(), [](const auto* window) {
            return window->isVisible() && window->inherits("ProxyCredentialsDialog");
        });
    };
    for (int i = 0; i < 2; ++i) {
        tray.showProxyCredentialsDialog("proxy:3128", [&](auto...) { isAnswered = true; });
        tray.setConnectionState(State::Offline);
        CHECK(isOpen());
        tray.setConnectionState(State::Online);
        CHECK_FALSE(isOpen());
    }
    // What has been typed for one proxy is for no other.
    const auto typedInto = [&](const char* proxy) {
        tray.showProxyCredentialsDialog(proxy, [&](auto...) { isAnswered = true; });
        settle();
        for (auto* const window : QApplication::topLevelWidgets()) {
            if (!window->isVisible() || !window->inherits("ProxyCredentialsDialog")) continue;
            auto* const entry = window->findChild<QLineEdit*>("userLineEdit");
            const auto text = entry->text().toStdString();
            entry->setText("anna");
            return text;
        }
        return std::string("no dialog");
    };
    CHECK(typedInto("proxy:3128").empty());
    CHECK(typedInto("proxy : 3128") == "anna");
    CHECK(typedInto("other:3128").empty());
    // An answer would have the agent stop.
    CHECK_FALSE(isAnswered);
}

TEST_CASE_METHOD(WindowsFixture, "a support key can be typed and pasted wherever one clicks") {
    std::string heard;
    JoinASessionDialog dialog([&](const std::string& key) { heard = key; });
    dialog.show();
    auto* const entry = dialog.findChild<QLineEdit*>("supportKeyLineEdit");
    const auto click = [&] {
        QTest::mouseClick(entry, Qt::LeftButton, {}, entry->rect().center() + QPoint(8, 0));
    };
    click();
    QTest::keyClicks(entry, "123");
    click();
    QTest::keyClicks(entry, "456789");
    CHECK(entry->text() == "123-456-789");

    for (const auto* const copied : {"123-456-789", "123456789", " 123 456 789\n"}) {
        INFO(copied);
        entry->clear();
        click();
        QGuiApplication::clipboard()->setText(copied);
        QTest::keySequence(entry, QKeySequence::Paste);
        CHECK(entry->text() == "123-456-789");
    }
    QTest::keyClick(entry, Qt::Key_Return);
    CHECK(heard == "123456789");
}
