#include <thread>

#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QScreen>

#include "widgets/AppletUiProvider.h"
#include "widgets/OneClick.h"
#include "widgets/WindowsFixture.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"

namespace {

// Whichever window it is in.
QAbstractButton* findButton(const char* name) {
    QAbstractButton* button = nullptr;
    for (const auto* const window : QApplication::topLevelWidgets()) {
        if (auto* const found = window->findChild<QAbstractButton*>(name)) button = found;
    }
    REQUIRE(button);
    return button;
}

} // namespace

TEST_CASE_METHOD(WindowsFixture,
                 "the sharing can be paused and ended on a screen with room for nothing else") {
    const int letters = GENERATE(10, 24);
    auto font = QApplication::font();
    font.setPointSize(letters);
    QApplication::setFont(font);
    SessionFinisherBottomBar bar({});
    bar.showAccess({true, true});
    settle();
    CHECK(bar.isVisible());
    CHECK(bar.findChild<QWidget*>("shareLabel")->isVisible() == (letters == 10));
    const auto screen = QGuiApplication::primaryScreen()->availableGeometry();
    for (const char* const name : {"pauseButton", "endSessionButton"}) {
        const auto* const button = bar.findChild<QPushButton*>(name);
        CHECK(screen.contains({button->mapToGlobal({0, 0}), button->size()}));
    }
}

TEST_CASE_METHOD(WindowsFixture, "the sharing bar gets its words back with the room for them") {
    SessionFinisherBottomBar bar({});
    bar.showAccess({true, true});
    auto* const words = bar.findChild<QWidget*>("shareLabel");
    auto* const hide = bar.findChild<QPushButton*>("hideButton");
    auto* const screen = QGuiApplication::primaryScreen();
    const auto changeScreen = [&] {
        Q_EMIT screen->availableGeometryChanged(screen->availableGeometry());
        settle();
    };
    // As if the screen had been narrow, and is no more.
    bar.layout()->setContentsMargins(5000, 0, 0, 0);
    changeScreen();
    REQUIRE_FALSE(words->isVisible());
    bar.layout()->setContentsMargins(0, 0, 0, 0);
    changeScreen();
    CHECK(words->isVisible());
    // "Resume" is for the one who is named.
    interprocess::ipcmessages::TechnicianAccess paused{true, true, true};
    paused.technician = "Anna";
    bar.showAccess(paused);
    CHECK(bar.findChild<QLabel*>("shareLabel")->text().contains("Anna"));
    // Not against the customer's wish.
    hide->click();
    changeScreen();
    CHECK_FALSE(hide->isVisible());
    // A colleague may have come before the pause, behind a locked screen.
    paused.isPaused = false;
    bar.showAccess(paused);
    paused.technician = "Nina";
    bar.showAccess(paused);
    CHECK_FALSE(words->isVisible());
    paused.isPaused = true;
    bar.showAccess(paused);
    CHECK(words->isVisible());
    // Where there is little room, the name has it.
    bar.layout()->setContentsMargins(screen->geometry().width() - 360, 0, 0, 0);
    changeScreen();
    CHECK(bar.findChild<QLabel*>("shareLabel")->text().contains("Nina"));
    CHECK((words->isVisible() && !hide->isVisible()));
}

TEST_CASE_METHOD(WindowsFixture, "who works with another program sees on the bar that somebody has written") {
    AppletUiProvider windows({true, false, helper::ApplicationType::UnattendedUi});
    // So the chat does not come forward.
    windows.showAccess({true, true, true});
    settle();
    QWidget* chat = nullptr;
    QPushButton* button = nullptr;
    for (auto* const window : QApplication::topLevelWidgets()) {
        if (window->objectName() == "MainWindow") chat = window;
        if (auto* const found = window->findChild<QPushButton*>("chatButton")) button = found;
    }
    REQUIRE((chat && button));
    chat->hide();
    settle();
    const auto text = button->text();
    // Nothing moves from under the mouse.
    const auto place = button->geometry();
    windows.getChatWindow()->getMessageContainer()->addMessage("Anna", "Are you done?", false, 0, false);
    CHECK(QTest::qWaitFor([&] { return button->text() != text; }, 5000));
    CHECK(button->geometry() == place);
    button->click();
    CHECK(QTest::qWaitFor([&] { return button->text() == text; }, 5000));
}

TEST_CASE_METHOD(WindowsFixture, "no program moves the sharing bar away") {
    SessionFinisherBottomBar bar({});
    bar.showAccess({true, true});
    settle();
    const auto place = bar.geometry();
    REQUIRE(QGuiApplication::primaryScreen()->geometry().contains(place));
    bar.move(place.left(), -300);
    settle();
    for (int seconds = 0; seconds < 2; ++seconds) CHECK_FALSE(bar.staysInReach());
    CHECK(bar.geometry() == place);
}

TEST_CASE_METHOD(WindowsFixture, "whichever of the mouse's buttons is the first one, it pauses and ends") {
    OneClick<QPushButton> button;
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
    button.show();
    QTest::mouseClick(&button, Qt::RightButton);
    CHECK(clicks == 1);
}

TEST_CASE_METHOD(WindowsFixture, "a pause is clicked while the technician comes and goes") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    bool isPaused = false;
    windows.setPauseHandler([&](bool is) { isPaused = is; });
    settle();
    // The bar's, and the chat's.
    for (const char* const name : {"pauseButton", "pauseSession"}) {
        auto* const button = findButton(name);
        isPaused = false;
        windows.showAccess({true, true});
        QTest::mousePress(button, Qt::LeftButton);
        windows.showAccess({});
        windows.showAccess({true, true});
        QTest::mouseRelease(button, Qt::LeftButton);
        CHECK(isPaused);
        windows.showAccess({});
        CHECK(QTest::qWaitFor([&] { return !button->isEnabled(); }, 10'000));
    }
}

TEST_CASE_METHOD(WindowsFixture, "who has paused elsewhere and makes sure here has not resumed") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    std::optional<bool> isPaused;
    windows.setPauseHandler([&](bool is) { isPaused = is; });
    interprocess::ipcmessages::TechnicianAccess access{true, true};
    access.number = 1;
    windows.showAccess(access);
    settle();
    auto* const button = findButton("pauseButton");
    access.isPaused = true;
    windows.showAccess(access);
    QTest::qWait(2000);
    button->click();
    CHECK_FALSE(isPaused);
    QTest::qWait(1500);
    button->click();
    CHECK(isPaused == false);
    // A hand-over can pause by itself, under a click on "Pause".
    access.isPaused = false;
    windows.showAccess(access);
    access.isPaused = true;
    access.technician = "Bob";
    windows.showAccess(access);
    button->click();
    CHECK(isPaused == true);
}

TEST_CASE_METHOD(WindowsFixture, "who goes for Pause as new windows come with a pause has not resumed") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    std::optional<bool> isPaused;
    windows.setPauseHandler([&](bool is) { isPaused = is; });
    const bool isKnown = GENERATE(true, false);
    interprocess::ipcmessages::TechnicianAccess access;
    access.isPaused = isKnown;
    windows.showAccess(access);
    access = {true, true, true};
    access.technician = "Alex";
    windows.showAccess(access);
    settle();
    auto* const button = findButton("pauseButton");
    QTest::qWait(1500);
    button->click();
    CHECK(isPaused == !isKnown);
}

TEST_CASE_METHOD(WindowsFixture, "who makes sure of a pause while the windows stand still has not resumed") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    std::vector<bool> heard;
    windows.setPauseHandler([&](bool isPaused) {
        heard.push_back(isPaused);
        // A disk can be as slow.
        std::this_thread::sleep_for(std::chrono::seconds(1));
    });
    windows.showAccess({true, true});
    settle();
    auto* const button = findButton("pauseButton");
    QTest::mouseClick(button, Qt::LeftButton);
    QTest::mouseClick(button, Qt::LeftButton);
    CHECK(heard == std::vector{true});
}

TEST_CASE_METHOD(WindowsFixture, "a double click is one click, but not for as long as a program says") {
    int clicks = 0;
    OneClick<QPushButton> button;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
    const auto clickAgain = [&] {
        QMouseEvent press(QEvent::MouseButtonDblClick, {1, 1}, Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&button, &press);
        QTest::mouseRelease(&button, Qt::LeftButton);
        return clicks;
    };
    QTest::mouseClick(&button, Qt::LeftButton);
    CHECK(clickAgain() == 1);
    QTest::qWait(1000);
    CHECK(clickAgain() == 2);
}

TEST_CASE_METHOD(WindowsFixture, "a question that silence can't answer does not count down") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    const bool isPausedBefore = GENERATE(true, false);
    const bool isRefused = GENERATE(true, false);
    windows.showAccess({true, false, isPausedBefore, isRefused});
    windows.showRemoteControlPermissionDialog("Anna", [](bool, bool) {});
    const auto isCounting = [] {
        for (const auto* const window : QApplication::topLevelWidgets()) {
            const auto* const dialog = qobject_cast<const RemoteControlPermissionDialog*>(window);
            if (!dialog || !dialog->isVisible()) continue;
            for (const auto* const button : dialog->findChildren<QPushButton*>()) {
                if (button->text().contains('(')) return true;
            }
        }
        return false;
    };
    settle();
    CHECK(isCounting() == (!isPausedBefore && !isRefused));
    windows.showAccess({true, false, true});
    settle();
    CHECK_FALSE(isCounting());
}

TEST_CASE_METHOD(WindowsFixture,
                 "the windows say that they are there while the customer could pause a technician") {
    AppletUiOptions options;
    options.chatEnabled = true;
    AppletUiProvider windows(options);
    int times = 0;
    windows.setReachHandler([&] { ++times; });
    windows.setOpenChatHandler([&] { windows.getChatWindow()->showAndRaise(); });
    const bool isTechnicianThere = GENERATE(false, true);
    if (isTechnicianThere) windows.showAccess({true, true});
    CHECK(times == 0);
    settle();
    // As the system knows, these windows are on no screen.
    CHECK(QTest::qWaitFor([&] { return times > 1; }, 3000) == !isTechnicianThere);
    CHECK((times > 0) == !isTechnicianThere);
}
