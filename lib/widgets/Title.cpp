#include "widgets/Title.h"

#include <algorithm>

#include <QApplication>
#include <QFontMetrics>
#include <QScreen>
#include <QWidget>

namespace {

// The buttons at its right, and as much at its left: many a desktop puts it in the middle.
constexpr int besideTitle = 140;
// Somebody may have a very long name.
constexpr int widest = 600;

} // namespace

int titleWidth(const QWidget& window) {
    // Qt adds the program's name.
    const auto program = QGuiApplication::applicationDisplayName();
    auto title = window.windowTitle();
    if (title.isEmpty()) {
        title = program;
    } else if (!title.endsWith(program)) {
        title += " \u2014 " + program;
    }
    auto font = QApplication::font("QMdiSubWindowTitleBar");
    font.setBold(true);
    const int room = window.screen()->availableGeometry().width() - besideTitle;
    return std::min({QFontMetrics(font).horizontalAdvance(title) + besideTitle, widest, room});
}
