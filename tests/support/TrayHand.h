#pragma once

#include <string>

// Uses the agent's icon in the tray, with mouse and keyboard. The screen needs a tray.
class TrayHand {
public:
    // Starts Debian's program trayer in a corner of the screen. It ends with the screen.
    static void startTray();

    // Needs a running ScreenReader.
    explicit TrayHand(std::string program);

    // Waits until the menu has this entry, such as "Status: Online (grey)".
    bool isOffered(const std::string& entry) const;
    void choose(const std::string& entry) const;

private:
    // Returns the entries, one in a line, or an empty text without an icon.
    std::string openMenu() const;

    const std::string _program;
};

// These functions type into the active window of the machine's screen.
void typeText(const std::string& text);
void pressKeys(const std::string& keys);
