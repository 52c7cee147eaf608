#include <chrono>
#include <thread>

#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QScreen>

#include "widgets/AppletUiProvider.h"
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

TEST_CASE_METHOD(WindowsFixture,
                 "a double click is one, and a pause counts at once") {
    AppletUiProvider windows({true, false, helper::ApplicationType::Attended});
    std::vector<bool> heard;
    const auto work = std::chrono::milliseconds(GENERATE(0, 1000));
    windows.setPauseHandler([&](bool isPaused) {
        heard.push_back(isPaused);
        // A disk can be as slow.
        std::this_thread::sleep_for(work);
    });
    windows.showAccess({true, true});
    settle();
    // The bar's, and the chat's.
    auto* const button = findButton(GENERATE("pauseButton", "pauseSession"));
    for (const bool isPaused : {true, false}) {
        QTest::mouseClick(button, Qt::LeftButton);
        QTest::mouseDClick(button, Qt::LeftButton);
        QTest::mouseRelease(button, Qt::LeftButton);
        CHECK(heard == std::vector{isPaused});
        heard.clear();
        if (isPaused) QTest::qWait(600);
    }
    // The second click only makes sure.
    for (int clicks = 0; clicks < 2; ++clicks) QTest::mouseClick(button, Qt::LeftButton);
    CHECK(heard == std::vector{true});
}
