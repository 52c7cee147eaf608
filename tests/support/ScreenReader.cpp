#include "support/ScreenReader.h"

#include <catch2/catch.hpp>
#include <cstdlib>
#include <thread>

#include "support/Built.h"
#include "support/Installation.h"
#include "support/ScreenSession.h"

namespace {

// Its port tells that it is ready.
constexpr char bus[] = R"(<busconfig>
    <listen>unix:path=FOLDER/bus</listen>
    <listen>tcp:host=127.0.0.1,port=PORT,family=ipv4</listen>
    <policy context="default"><allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy>
</busconfig>)";

std::string run(const std::string& arguments, int seconds = 90) {
    return outputOf("timeout " + std::to_string(seconds) + " /usr/bin/python3 -B " +
                    built("tests/scripts/screen_reader.py") + ' ' + arguments);
}

} // namespace

ScreenReader::ScreenReader(std::string program)
    : _program(std::move(program)), _bus("dbus-daemon --nofork --config-file FOLDER/configuration", bus) {
    std::filesystem::permissions(_bus.folder(), std::filesystem::perms::owner_all);
    setenv("XDG_RUNTIME_DIR", _bus.folder().c_str(), 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + (_bus.folder() / "bus").string()).c_str(), 1);
}

ScreenReader::~ScreenReader() {
    unsetenv("XDG_RUNTIME_DIR");
    unsetenv("DBUS_SESSION_BUS_ADDRESS");
}

void ScreenReader::start() const {
    runOnHost("/usr/libexec/at-spi-bus-launcher --launch-immediately --screen-reader=1 > /dev/null 2>&1 &");
}

std::string ScreenReader::text(const std::string& kind) const {
    return run(_program + " 2> /dev/null | grep '^" + kind + "'");
}

bool ScreenReader::reads(const std::string& text) const {
    std::string all;
    // It waits itself, once there is a bus for readers.
    const bool isRead = Installation::waitFor([&] {
        all = run(_program + " '" + text + "' 2> /dev/null");
        return all.find(text) != std::string::npos;
    });
    if (!isRead) UNSCOPED_INFO(all);
    return isRead;
}

// A window manager that has not caught up yet may take the focus away once more.
bool ScreenReader::hasFocus(const std::string& item) const {
    return reads(item + " (focus)") && Installation::waitFor([] {
               const auto window = outputOf("xdotool getwindowfocus 2> /dev/null");
               return !window.empty() && window == outputOf("xdotool getactivewindow 2> /dev/null");
           });
}

bool ScreenReader::hasReadQuestion(const std::string& item) const {
    if (!hasFocus(item)) return false;
    std::this_thread::sleep_for(std::chrono::seconds(2));
    return true;
}

// The focus returns to the text with everything that arrives, and with the window's own way to the front.
void ScreenReader::pressButton(const std::string& name, const std::string& keys) const {
    REQUIRE(reads("push button: " + name));
    REQUIRE(hasFocus("text: Enter your message here"));
    runOnHost("xdotool key " + keys + " space");
}

std::string ScreenReader::menu(const std::string& command) {
    return run("--menu '" + command + "'", 20);
}
