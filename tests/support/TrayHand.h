#pragma once

#include <string>

// Who uses the icon of an agent in the tray, with mouse and keyboard. Needs a screen with a tray on it.
class TrayHand {
public:
    // Debian's trayer, in a corner of the screen. It ends with the screen.
    static void startTray();

    // A screen reader has to be at work.
    explicit TrayHand(std::string program);

    // Whether the menu comes to have this entry, such as "Status: Online (grey)".
    bool isOffered(const std::string& entry) const;
    void choose(const std::string& entry) const;

private:
    // Its entries, a line each; nothing when there is no icon.
    std::string openMenu() const;

    const std::string _program;
};

// On the machine's screen, in whatever has the user's attention.
void typeText(const std::string& text);
void pressKeys(const std::string& keys);
