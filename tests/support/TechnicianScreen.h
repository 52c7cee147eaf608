#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

// A screen in memory that belongs to the technician, with a window manager: a browser on it has a real mouse
// and a real keyboard, which the test moves and presses.
class TechnicianScreen {
public:
    TechnicianScreen();
    ~TechnicianScreen();
    TechnicianScreen(const TechnicianScreen&) = delete;
    TechnicianScreen& operator=(const TechnicianScreen&) = delete;

    const std::string& display() const { return _display; }
    // "mousemove 100 100 click 1": see xdotool.
    void act(const std::string& commands) const;

private:
    const std::filesystem::path _folder;
    // Ends with its standard input.
    std::FILE* const _programs;
    const std::string _display;
};
