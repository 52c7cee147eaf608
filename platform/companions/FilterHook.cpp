// The module that the client loads while the system does not draw each window apart. It tells whether the
// windows that are not to be seen lie still: while one of them opens, moves or closes, no picture is made.

#include <chrono>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/WindowTree.h"

namespace {

using Clock = std::chrono::steady_clock;

// Single windows are shown, and any other could cover them.
constexpr DWORD watchAll = 2;
// One that is being dragged moves again within this time.
constexpr auto restTime = std::chrono::milliseconds(50);

class Watch {
public:
    // Throws std::runtime_error when there is no screen.
    explicit Watch(bool isForAll) : _isForAll(isForAll) {}

    void add(const std::set<DWORD>& threads) { _threads.insert(threads.begin(), threads.end()); }
    bool areWindowsStill();

private:
    // The second number is another one when the window has opened anew, or has another size.
    using Appearance = std::pair<xcb_window_t, unsigned>;

    const platform::Screen _screen;
    platform::WindowTree _tree{_screen};
    const bool _isForAll;
    std::set<DWORD> _threads;
    std::map<Appearance, DWORD> _owners;
    // With their left and upper edges, the lowest window first.
    std::vector<std::tuple<Appearance, LONG, LONG>> _places;
    Clock::time_point _lastMove;
};

bool Watch::areWindowsStill() {
    decltype(_owners) owners;
    decltype(_places) places;
    for (const auto& window : _tree.look()) {
        if (!window.isShown) continue;
        const Appearance appearance(window.window, window.painting);
        const auto known = _owners.find(appearance);
        const DWORD owner =
            known == _owners.end() ? platform::processOf(_screen, window.window) : known->second;
        owners.emplace(appearance, owner);
        if (_isForAll || _threads.count(owner) > 0) {
            places.emplace_back(appearance, window.area.left, window.area.top);
        }
    }
    _owners = std::move(owners);
    const auto now = Clock::now();
    if (places != _places) _lastMove = now;
    _places = std::move(places);
    return now - _lastMove >= restTime;
}

std::unique_ptr<Watch> watch;

} // namespace

extern "C" {

// Again for threads that come later.
[[gnu::visibility("default")]] void Init(DWORD mode, const std::set<DWORD>* threads) try {
    if (!watch) watch = std::make_unique<Watch>(mode == watchAll);
    watch->add(*threads);
} catch (const std::runtime_error&) {
    // Without a screen there is no picture either.
}

[[gnu::visibility("default")]] bool IsCaptureSafeDll() {
    return watch && watch->areWindowsStill();
}

[[gnu::visibility("default")]] void CleanUp() {
    watch = nullptr;
}

} // extern "C"
