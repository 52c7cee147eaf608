#pragma once

#include <string>
#include <vector>

#include "platform/desktop/WindowTree.h"
#include "screen/display/Window.h"

// Selects windows by names: all windows of a program, by the second text of `xprop WM_CLASS`, or a single
// window by its number, with its menus and dialogs. Used on one thread at a time.
class WindowChoice final : public IQDMWindowFilter {
public:
    // For example "XTerm,0x1400003".
    explicit WindowChoice(const std::string& names);

    // IQDMWindowFilter
    bool AddFilteredWindows(CQDMWindows& windows) const override;

private:
    bool isNamed(const platform::DesktopWindow& window) const;

    const platform::Screen _screen;
    mutable platform::WindowTree _tree{_screen};
    std::vector<std::string> _programs;
    std::vector<xcb_window_t> _numbers;
};
