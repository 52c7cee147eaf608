// A module that the client loads while Windows does not keep pictures of single windows. It tells whether the
// hidden windows stay in place. While one of them opens, moves or closes, the client takes no picture.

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

// The client shows single windows. Any other window could cover them, so all are watched.
constexpr DWORD watchAll = 2;
// A window that is being dragged moves again within this time.
constexpr auto restTime = std::chrono::milliseconds(50);

class Watch {
public:
    // Throws std::runtime_error when there is no screen.
    explicit Watch(bool isForAll) : _isForAll(isForAll) {}

    void add(const std::set<DWORD>& threads) { _threads.insert(threads.begin(), threads.end()); }
    bool areWindowsStill();

private:
    // The number changes when the window opens again or changes its size.
    using Appearance = std::pair<xcb_window_t, unsigned>;

    const platform::Screen _screen;
    platform::WindowTree _tree{_screen};
    const bool _isForAll;
    std::set<DWORD> _threads;
    std::map<Appearance, DWORD> _owners;
    // The visible windows with their left and upper edges, the lowest window first.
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

// Called again when threads are added.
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
