#include "support/TrayHand.h"

#include <catch2/catch.hpp>
#include <cstdio>
#include <sstream>
#include <stdexcept>

#include "support/Installation.h"
#include "support/ScreenReader.h"
#include "support/ScreenSession.h"

// The text may be a password, so it must not be on a command line.
void typeText(const std::string& text) {
    std::FILE* const program = popen("xdotool type --delay 5 --file -", "w");
    std::fputs(text.c_str(), program);
    pclose(program);
}

void pressKeys(const std::string& keys) {
    runOnHost("xdotool key " + keys);
}

void TrayHand::startTray() {
    runOnHost("trayer --edge bottom --align right --widthtype request --height 26 > /dev/null 2>&1 &");
}

TrayHand::TrayHand(std::string program) : _program(std::move(program)) {}

std::string TrayHand::openMenu() const {
    // Find the program's window with the size of an icon.
    const auto icon = outputOf("timeout 5 xdotool search --onlyvisible --class '" + _program +
                               "' getwindowgeometry %@ 2> /dev/null |"
                               " awk '/^Window/ {w = $2} /Geometry: [12][0-9]x/ {printf w; exit}'");
    if (icon.empty()) return {};
    // Wait for the menu, or the key would be lost.
    const auto windows = "$(xdotool search --onlyvisible --class \"" + _program + "\")";
    return ScreenReader::menu("before=" + windows + "; xdotool mousemove --window " + icon +
                              " 8 8 click 1; for i in $(seq 200); do [ \"" + windows +
                              "\" = \"$before\" ] || break; sleep 0.02; done; xdotool key Down");
}

bool TrayHand::isOffered(const std::string& entry) const {
    std::string entries;
    const bool isFound = Installation::waitFor([&] {
        entries = openMenu();
        if (!entries.empty()) pressKeys("Escape");
        return ('\n' + entries).find('\n' + entry + '\n') != std::string::npos;
    });
    if (!isFound) UNSCOPED_INFO(entries);
    return isFound;
}

void TrayHand::choose(const std::string& entry) const {
    std::string all;
    if (!Installation::waitFor([&] { return !(all = openMenu()).empty(); }))
        throw std::runtime_error("there is no menu");
    std::istringstream entries(all);
    for (std::string line; std::getline(entries, line);) {
        if (line == entry) return pressKeys("Return");
        if (line.find(" (grey)") == std::string::npos) pressKeys("Down");
    }
    throw std::runtime_error("the menu does not have " + entry + " but " + all);
}
