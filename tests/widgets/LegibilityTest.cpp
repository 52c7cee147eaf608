/*
 * Measures in painted pictures whether text and the keyboard's focus stand out from what is behind
 * them, in the light and the dark built-in theme. The first test takes the places of text from
 * textsIn, renders the window enlarged and hands each place to contrastIn. The second compares a
 * button's picture before and after it gets the focus. Both end with a least count, so that a run
 * which looked at hardly anything can't pass.
 */
#include <fstream>
#include <map>
#include <optional>
#include <set>

#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTemporaryDir>
#include <QTextEdit>
#include <QToolButton>

#include "tools/EveryWindow.h"
#include "widgets/WindowsFixture.h"
#include "widgets/chat/ChatMetrics.h"
#include "widgets/chat/ChatText.h"
#include "widgets/chat/FileProgressBar.h"
#include "widgets/chat/SystemMessageItem.h"
#include "widgets/dialogs/PermissionDialog.h"

namespace {

// So much larger, a letter has pixels that are nothing but its own colour.
constexpr int scale = 4;
constexpr double legible = 4.5;

// The words only name the text in messages and in the set of what was read. The place is in the
// window's logical pixels.
struct Text {
    QString words;
    QRect place;
};

// Where it is written, without a border or a sign beside it.
std::vector<Text> textsIn(QWidget& window) {
    std::vector<Text> texts;
    const auto add = [&](const QWidget& widget, const QString& words, const QMargins& around) {
        // visibleRegion leaves out what a parent clips, so text scrolled out of view gives an
        // empty rectangle. A rest of 6 pixels or less is dropped too: a button 18 pixels high
        // keeps 18 - 12 = 6 and isn't measured.
        const auto seen = widget.visibleRegion().boundingRect() & widget.rect().marginsRemoved(around);
        if (!words.simplified().isEmpty() && seen.height() > 6 && seen.width() > 6)
            texts.push_back({words, seen.translated(widget.mapTo(&window, {0, 0}))});
    };
    for (auto* const widget : window.findChildren<QWidget*>()) {
        if (!widget->isVisible()) continue;
        if (const auto* const label = qobject_cast<QLabel*>(widget)) add(*label, label->text(), {});
        if (auto* const button = qobject_cast<QToolButton*>(widget))
            button->setToolButtonStyle(Qt::ToolButtonTextOnly);
        if (const auto* const button = qobject_cast<QAbstractButton*>(widget);
            button && button->icon().isNull())
            add(*button, button->text(), {6, 6, 6, 6});
        if (auto* const entry = qobject_cast<QLineEdit*>(widget)) {
            // Selected text lies on the highlight colour, which would be measured instead of the
            // field's own.
            entry->deselect();
            add(*entry, entry->text(), {6, 6, 6, 6});
        }
        // The placeholder is painted only while there is no text. Joining both keeps an empty
        // field with a placeholder from being skipped.
        if (const auto* const entry = qobject_cast<QTextEdit*>(widget))
            add(*entry, entry->toPlainText() + entry->placeholderText(), {6, 6, 6, 6});
        if (const auto* const line = qobject_cast<ChatText*>(widget)) {
            const bool hasSign = qobject_cast<const SystemMessageItem*>(line);
            add(*line, line->text(), {hasSign ? chatmetrics::textLeft : 0, 0, 0, 0});
        }
        if (const auto* const bar = qobject_cast<FileProgressBar*>(widget))
            add(*bar, "a file's name", {6, 6, 6, 6});
    }
    // Entries of a menu are actions, not child widgets, so the loop above doesn't meet them. Their
    // geometry is already relative to the window, which is the menu itself.
    if (const auto* const menu = qobject_cast<QMenu*>(&window)) {
        for (const auto* const action : menu->actions())
            if (action->isVisible() && !action->isSeparator())
                texts.push_back({action->text(), menu->actionGeometry(const_cast<QAction*>(action))});
    }
    return texts;
}

// Of the letters against what most of the place is.
double contrastIn(const QImage& picture, const QRect& place) {
    std::map<QRgb, int> counts;
    // bottom() and right() are the last row and column inside a QRect, and they are left out here:
    // top 10 and height 20 give rows 40 to 115 of the picture. A place less than two pixels high
    // or wide would leave no colour to take as paper.
    for (int y = place.top() * scale; y < place.bottom() * scale; ++y)
        for (int x = place.left() * scale; x < place.right() * scale; ++x) ++counts[picture.pixel(x, y)];
    const auto paper = std::max_element(counts.begin(), counts.end(), [](const auto& one, const auto& other) {
                           return one.second < other.second;
                       })->first;
    double strongest = 1;
    // A colour counts from 4 * 4 = 16 picture pixels, the area of one logical pixel. That keeps
    // out rare blends at the edges of letters.
    for (const auto& [color, count] : counts)
        if (count >= scale * scale) strongest = std::max(strongest, contrast(QColor(color), QColor(paper)));
    return strongest;
}

} // namespace

TEST_CASE_METHOD(WindowsFixture, "every text in every window can be read, also what can't be pressed") {
    REQUIRE(UiTheme::loadBuiltInTheme(GENERATE(false, true)));
    const ThemeController shown(UiTheme::loaded(), UiTheme::defaults());
    QApplication::setPalette(shown.palette());
    const QTemporaryDir files;
    std::set<QString> read;
    showEveryWindow(shown, files.path(), [&](QWidget& window, const QString& name) {
        const auto texts = textsIn(window);
        settle();
        QImage picture(window.size() * scale, QImage::Format_RGB32);
        // With this ratio the letters are drawn four times as large, not stretched afterwards.
        // contrastIn reads raw pixels and therefore multiplies by the same factor.
        picture.setDevicePixelRatio(scale);
        window.render(&picture);
        for (const auto& [words, place] : texts) {
            INFO((name + ": " + words).toStdString());
            CHECK(contrastIn(picture, place & window.rect()) >= legible);
            read.insert(words);
        }
    });
    CHECK(read.size() > 80);
}

TEST_CASE_METHOD(WindowsFixture, "every button in every window shows that the keyboard has come to it") {
    constexpr double visible = 3;
    const bool isDark = GENERATE(false, true);
    REQUIRE(UiTheme::loadBuiltInTheme(isDark));
    const ThemeController shown(UiTheme::loaded(), UiTheme::defaults());
    QApplication::setPalette(shown.palette());
    const QTemporaryDir files;
    int count = 0;
    showEveryWindow(shown, files.path(), [&](QWidget& window, const QString& name) {
        // A widget has the keyboard focus only while its window is the active one.
        QApplication::setActiveWindow(&window);
        for (auto* const button : window.findChildren<QAbstractButton*>()) {
            // As soon as somebody can have seen the question.
            if (qobject_cast<PermissionDialog*>(&window)) button->setEnabled(true);
            if (!button->isVisible() || !button->isEnabled() || !(button->focusPolicy() & Qt::TabFocus))
                continue;
            const auto picture = [&] {
                return window.grab({button->mapTo(&window, {}), button->size()}).toImage();
            };
            // The button may have the focus already, and then both pictures would be the same.
            button->clearFocus();
            const auto before = picture();
            button->setFocus(Qt::TabFocusReason);
            const auto after = picture();
            // The ring is two pixels wide, and what it lies on is beside it.
            const int middle = after.height() / 2;
            INFO((name + ": " + button->text() + button->accessibleName()).toStdString());
            CHECK(after != before);
            // Column 1 is the inner pixel of the ring, column 2 the first one past it.
            CHECK(contrast(after.pixelColor(1, middle), after.pixelColor(2, middle)) >= visible);
            ++count;
        }
    });
    CHECK(count > 30);
}
