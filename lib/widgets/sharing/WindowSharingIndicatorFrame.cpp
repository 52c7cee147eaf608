/*
 * Marks shared screens with frames, each made of four thin windows, so that nothing lies over the
 * middle of the screen. updateScreenRects keeps one IndicatorFrame per monitor id: it first drops
 * those whose id is gone, then creates or moves the others through surround. A frame owns its four
 * windows, so erasing its map entry also removes them from the screen.
 */
#include "widgets/sharing/WindowSharingIndicatorFrame.h"

#include <array>

#include <QLoggingCategory>
#include <QWidget>

#include "widgets/Appearance.h"
#include "widgets/Foreground.h"

namespace {

Q_LOGGING_CATEGORY(category, "windowSharingIndicatiorFrame")

// Some screens show no transparency. There, a wider frame would hide text at the edge of a maximised window.
constexpr int thickness = 3;
constexpr double opacity = 0.5;

std::unique_ptr<QWidget> createBorder(const char* name) {
    auto border = std::make_unique<QWidget>(
        nullptr, Qt::Tool | Qt::WindowTransparentForInput | Qt::WindowDoesNotAcceptFocus);
    keepPanelInFront(*border);
    border->setObjectName(name);
    border->setAttribute(Qt::WA_TransparentForMouseEvents);
    border->setPalette(QPalette(appearance::frame));
    border->setWindowOpacity(opacity);
    return border;
}

} // namespace

class IndicatorFrame {
public:
    void surround(const QRect& screen) {
        const int width = screen.width();
        const int height = screen.height();
        // Relative to the screen's corner, and in the order of _borders. For 1920x1080 the top is
        // (0, 0, 1919, 3), the left (0, 3, 3, 1073), the bottom (0, 1076, 1919, 3) and the right
        // (1916, 3, 3, 1073). The sides begin below the top and end above the bottom, since
        // half-transparent windows would look denser where they overlap.
        const std::array places{
            QRect(0, 0, width - 1, thickness),
            QRect(0, thickness, thickness, height - 2 * thickness - 1),
            QRect(0, height - thickness - 1, width - 1, thickness),
            QRect(width - thickness - 1, thickness, thickness, height - 2 * thickness - 1),
        };
        for (std::size_t i = 0; i < places.size(); ++i) {
            // Moves the place to where the screen lies on the desktop: with a corner at (1920, 0),
            // the left border starts at x 1920.
            _borders[i]->setGeometry(places[i].translated(screen.topLeft()));
            _borders[i]->show();
            _borders[i]->raise();
        }
    }

private:
    const std::array<std::unique_ptr<QWidget>, 4> _borders{
        createBorder("TopBorder"), createBorder("LeftBorder"), createBorder("BottomBorder"),
        createBorder("RightBorder")};
};

WindowSharingIndicatorFrame::WindowSharingIndicatorFrame() = default;

// Defined here, where IndicatorFrame is complete, because unique_ptr cannot delete an incomplete
// type.
WindowSharingIndicatorFrame::~WindowSharingIndicatorFrame() = default;

void WindowSharingIndicatorFrame::updateScreenRects(const std::map<std::uint32_t, QRect>& screens) {
    for (auto frame = _frames.begin(); frame != _frames.end();) {
        // erase returns the next position; the erased iterator itself must not be advanced.
        frame = screens.count(frame->first) ? std::next(frame) : _frames.erase(frame);
    }
    for (const auto& [id, screen] : screens) {
        qCInfo(category) << " update rect" << screen;
        auto& frame = _frames[id];
        // A new id starts with a null pointer from operator[]. A known one keeps its windows,
        // which are just moved.
        if (!frame) frame = std::make_unique<IndicatorFrame>();
        frame->surround(screen);
    }
}
