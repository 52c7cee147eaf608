#include <thread>

#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QScreen>

#include "widgets/AppletUiProvider.h"
#include "widgets/OneClick.h"
#include "widgets/WindowsFixture.h"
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
    bar.showAccess({});
    paused.technician = "Nina";
    bar.showAccess(paused);
    // Where there is little room, the name has it.
    bar.layout()->setContentsMargins(screen->geometry().width() - 360, 0, 0, 0);
    changeScreen();
    CHECK(bar.findChild<QLabel*>("shareLabel")->text().contains("Nina"));
    CHECK((words->isVisible() && !hide->isVisible()));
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
