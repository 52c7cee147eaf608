#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

// The technician's screen in memory, with a window manager. The test moves the mouse and presses the keys of
// a browser on this screen.
class TechnicianScreen {
public:
    TechnicianScreen();
    ~TechnicianScreen();
    TechnicianScreen(const TechnicianScreen&) = delete;
    TechnicianScreen& operator=(const TechnicianScreen&) = delete;

    const std::string& display() const { return _display; }
    // Runs commands of xdotool, such as "mousemove 100 100 click 1".
    void act(const std::string& commands) const;

private:
    const std::filesystem::path _folder;
    // The screen ends when this pipe is closed.
    std::FILE* const _programs;
    const std::string _display;
};
