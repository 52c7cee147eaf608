#include <QPushButton>
#include <QScreen>

#include "widgets/WindowsFixture.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"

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
