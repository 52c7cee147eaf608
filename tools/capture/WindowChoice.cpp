#include "WindowChoice.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "platform/desktop/ForeignWindows.h"

namespace {

template <typename Value>
bool contains(const std::vector<Value>& values, const Value& value) {
    return std::find(values.begin(), values.end(), value) != values.end();
}

} // namespace

WindowChoice::WindowChoice(const std::string& names) {
    std::istringstream list(names);
    for (std::string name; std::getline(list, name, ',');) {
        char* end = nullptr;
        const auto number = std::strtoul(name.c_str(), &end, 0);
        if (*end == '\0' && number != 0) {
            _numbers.push_back(static_cast<xcb_window_t>(number));
        } else {
            _programs.push_back(name);
        }
    }
}

bool WindowChoice::isNamed(const platform::DesktopWindow& window) const {
    return contains(_programs, window.className) || contains(_numbers, window.window) ||
           contains(_numbers, window.frame) || contains(_numbers, window.owner);
}

bool WindowChoice::AddFilteredWindows(CQDMWindows& windows) const {
    const auto& all = _tree.look();
    if (!_screen.isAlive()) return false;
    // A menu may have no properties. The upper bits of a window's number identify its program.
    const auto programOf = [this](const platform::DesktopWindow& window) {
        return window.window & ~xcb_get_setup(_screen.connection())->resource_id_mask;
    };
    std::vector<xcb_window_t> programs;
    for (const auto& window : all) {
        if (isNamed(window)) programs.push_back(programOf(window));
    }
    for (const auto& window : all) {
        const bool isNameless = window.isUnmanaged && window.className.empty() && window.owner == XCB_NONE;
        if (window.isShown && (isNamed(window) || (isNameless && contains(programs, programOf(window))))) {
            windows.emplace(platform::toHandle(window.window));
        }
    }
    return true;
}
