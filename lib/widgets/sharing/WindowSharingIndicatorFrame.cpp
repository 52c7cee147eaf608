#include "widgets/sharing/WindowSharingIndicatorFrame.h"

#include <array>

#include <QLoggingCategory>
#include <QWidget>

namespace {

Q_LOGGING_CATEGORY(category, "windowSharingIndicatiorFrame")

// Where the screen blends no windows, nothing is seen through it: a wider one would hide the first letters of
// a maximised window's lines.
constexpr int thickness = 3;
constexpr double opacity = 0.5;

// The hook's callback knows no object. There is one set of frames in a process.
WindowSharingIndicatorFrame* shownFrames = nullptr;

std::unique_ptr<QWidget> createBorder(const char* name) {
    // Window managers put a full-screen window above all that merely wants to stay on top.
    auto border = std::make_unique<QWidget>(
        nullptr, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::BypassWindowManagerHint |
                     Qt::WindowTransparentForInput | Qt::WindowDoesNotAcceptFocus);
    border->setObjectName(name);
    border->setAttribute(Qt::WA_TransparentForMouseEvents);
    border->setAttribute(Qt::WA_ShowWithoutActivating);
    border->setPalette(QPalette(Qt::yellow));
    border->setWindowOpacity(opacity);
    return border;
}

} // namespace

class IndicatorFrame {
public:
    void surround(const QRect& screen) {
        const int width = screen.width();
        const int height = screen.height();
        const std::array places{
            QRect(0, 0, width - 1, thickness),
            QRect(0, thickness, thickness, height - 2 * thickness - 1),
            QRect(0, height - thickness - 1, width - 1, thickness),
            QRect(width - thickness - 1, thickness, thickness, height - 2 * thickness - 1),
        };
        for (std::size_t i = 0; i < places.size(); ++i) {
            _borders[i]->setGeometry(places[i].translated(screen.topLeft()));
            _borders[i]->show();
        }
    }

    void raise() const {
        for (const auto& border : _borders) border->raise();
    }

private:
    const std::array<std::unique_ptr<QWidget>, 4> _borders{
        createBorder("TopBorder"), createBorder("LeftBorder"), createBorder("BottomBorder"),
        createBorder("RightBorder")};
};

WindowSharingIndicatorFrame::WindowSharingIndicatorFrame() {
    shownFrames = this;
}

WindowSharingIndicatorFrame::~WindowSharingIndicatorFrame() {
    if (_hook) UnhookWinEvent(_hook);
    shownFrames = nullptr;
}

void WindowSharingIndicatorFrame::updateScreenRects(const std::map<std::uint32_t, QRect>& screens) {
    for (auto frame = _frames.begin(); frame != _frames.end();) {
        frame = screens.count(frame->first) ? std::next(frame) : _frames.erase(frame);
    }
    for (const auto& [id, screen] : screens) {
        qCInfo(category) << " update rect" << screen;
        auto& frame = _frames[id];
        if (!frame) frame = std::make_unique<IndicatorFrame>();
        frame->surround(screen);
    }
    if (!_hook && !_frames.empty()) {
        _hook = SetWinEventHook(EVENT_OBJECT_REORDER, EVENT_OBJECT_REORDER, nullptr, onOrderChanged, 0, 0,
                                WINEVENT_OUTOFCONTEXT | WINEVENT_SKIPOWNPROCESS);
    }
    raise();
}

void WindowSharingIndicatorFrame::raise() const {
    for (const auto& [id, frame] : _frames) frame->raise();
}

void WindowSharingIndicatorFrame::onOrderChanged(HWINEVENTHOOK, DWORD, HWND, LONG, LONG, DWORD, DWORD) {
    if (shownFrames) shownFrames->raise();
}
