/*
 * Checks on a small, enlarged screen that windows open above the sharing bar, stay where they are
 * moved, and come back inside when the screen reports a change. RoomFixture builds the windows and
 * the bar, and both tests go through its list.
 */
#include <QFileDialog>
#include <QMenu>
#include <QScreen>

#include "widgets/WindowsFixture.h"
#include "widgets/chat/MainWindow.h"
#include "widgets/dialogs/FileDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"

namespace {

// 800x600 pixels, and everything nearly twice as large.
struct LargeLetters {
    LargeLetters() { setenv("QT_SCALE_FACTOR", "1.9", 1); }
    ~LargeLetters() { unsetenv("QT_SCALE_FACTOR"); }
};

// Bases are built from left to right, so the scale is set before WindowsFixture starts. Qt reads
// the variable when the application object is created.
struct RoomFixture : LargeLetters, WindowsFixture {
    RoomFixture() {
        menu.addAction("Uninstall");
        bar.showAccess({true, true});
        settle();
    }

    MainWindow chat{theme, {true, false, helper::ApplicationType::Attended}};
    // Declared after its parent and so destroyed before it. The other way round, chat would delete
    // its child and the pointer would do so again.
    const std::unique_ptr<QFileDialog> files{createFileDialog(&chat)};
    RemoteControlPermissionDialog question{"Anna", false, [](bool, bool) {}, nullptr};
    QMenu menu;
    SessionFinisherBottomBar bar{{true, false, helper::ApplicationType::Attended}};
    const QRect screen = QGuiApplication::primaryScreen()->geometry();
    const std::vector<QWidget*> windows{&chat, files.get(), &question, &menu};
};

} // namespace

TEST_CASE_METHOD(RoomFixture, "whatever opens lies above the sharing bar, also on a small screen") {
    REQUIRE(bar.isVisible());
    // The second corner belongs to a QRect, hence the row just above the bar.
    const QRect above(screen.topLeft(), QPoint(screen.right(), bar.geometry().top() - 1));
    for (auto* const window : windows) {
        INFO(window->metaObject()->className());
        // As from an icon in the tray.
        window->move(screen.bottomRight() - QPoint(10, 10));
        window->show();
        settle();
        CHECK(above.contains(window->frameGeometry()));
    }
}

TEST_CASE_METHOD(RoomFixture, "a window stays where the customer puts it, until the screen gets smaller") {
    for (auto* const window : windows) {
        INFO(window->metaObject()->className());
        window->show();
        settle();
        const QPoint aside(screen.right() - 50, 20);
        window->move(aside);
        // Leaves time for a late correction, which must not come.
        QTest::qWait(300);
        CHECK(window->pos() == aside);
        // As if it had just become so.
        Q_EMIT QGuiApplication::primaryScreen()->availableGeometryChanged(screen);
        CHECK(QTest::qWaitFor([&] { return screen.contains(window->frameGeometry()); }));
        window->hide();
    }
}
