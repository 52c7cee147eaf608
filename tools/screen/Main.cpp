// Starts a screen for the simulated machine, or saves a picture of it. See the help of the program.

#include <unistd.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QScreen>
#include <QSocketNotifier>
#include <QThread>
#include <cstdio>
#include <stdexcept>

#include "Desktop.h"
#include "DisplayServer.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/Screen.h"
#include "platform/state/MachineFolder.h"
#include "platform/state/Settings.h"
#include "tools/Options.h"

namespace {

constexpr char help[] =
    R"(Gives the simulated machine a screen with a window manager, until the standard input ends.

  screen [--size 1280x800] [--title TITLE] [--note TEXT] [--tray] [--without EXTENSION]

  --size 1280x800  or with the bits of a pixel: 1280x800x16
  --title TITLE    of the window with the screen; where there is no display, it is in memory only
  --note TEXT      stands on the empty desktop
  --tray           there is a place for the icons of programs, in the lower right corner
  --without NAME   the screen lacks this extension of X, such as DAMAGE, which tells what has changed

  screen --picture FILE

  Writes what the machine's screen shows to a PNG file.
)";

struct Wishes {
    std::string size = "1280x800";
    std::string title = "The customer's computer";
    std::string note;
    std::string picture;
    std::string missingExtension;
    bool hasTray = false;
};

// Programs use the screen from their next start on. Store the key first: a program that sees the display
// needs it at once.
void setScreen(const DisplayServer& screen) {
    platform::setSetting("display-authority", screen.authority);
    platform::setSetting("display", screen.display);
}

void enter(const DisplayServer& screen) {
    ::setenv("DISPLAY", screen.display.c_str(), 1);
    ::setenv("XAUTHORITY", screen.authority.c_str(), 1);
    ::unsetenv("WAYLAND_DISPLAY");
    ::setenv("QT_QPA_PLATFORM", "xcb", 1);
    // Qt prints a warning when this variable is missing, for example for root.
    ::setenv("XDG_RUNTIME_DIR", platform::machineFolder().c_str(), 0);
}

// Without this value, programs calculate the scale from the server's size in millimetres. The result is
// slightly wrong and makes all lines blurred.
void setResolution() {
    constexpr char resources[] = "Xft.dpi:\t96\n";
    const platform::Screen screen;
    const auto change = xcb_change_property_checked(screen.connection(), XCB_PROP_MODE_REPLACE, screen.root(),
                                                    XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING, 8,
                                                    sizeof(resources) - 1, resources);
    // Wait for the answer: requests that have not arrived are lost when the connection closes.
    std::free(xcb_request_check(screen.connection(), change));
}

// Waits until the desktop is visible. Otherwise programs would see the whole screen change. A window manager
// that starts later also hides all windows for a moment.
void showWhole(Desktop& desktop) {
    const platform::Screen screen;
    const auto hasManager = [&] {
        const auto name = screen.findAtom("_NET_SUPPORTING_WM_CHECK");
        return !platform::propertyOf(screen, screen.root(), name).empty();
    };
    // After this time, go on without the window manager or the desktop.
    const QDeadlineTimer end(20000);
    for (; !desktop.isPainted() && !end.hasExpired(); QThread::msleep(5)) {
        if (desktop.isVisible()) {
            // A window manager that is just starting can lose requests, so repeat them.
            xcb_map_window(screen.connection(), static_cast<xcb_window_t>(desktop.winId()));
            xcb_flush(screen.connection());
        } else if (hasManager()) {
            desktop.show();
        }
        QApplication::processEvents();
    }
    desktop.show();
}

int takePicture(int count, char** values, const std::string& file) {
    const DisplayServer screen{platform::setting("display"), platform::setting("display-authority")};
    if (screen.display.empty()) throw std::runtime_error("the machine has no screen");
    enter(screen);
    const QGuiApplication application(count, values);
    // All monitors. Positions are relative to the corner of this one.
    auto* const monitor = QGuiApplication::primaryScreen();
    const auto all = monitor->virtualGeometry().translated(-monitor->geometry().topLeft());
    const auto picture = monitor->grabWindow(0, all.x(), all.y(), all.width(), all.height());
    if (!picture.save(QString::fromStdString(file), "PNG")) throw std::runtime_error("can't write " + file);
    std::printf("The picture is %s\n", file.c_str());
    return 0;
}

int show(int count, char** values, const Wishes& wishes) {
    const auto screen =
        startDisplayServer(wishes.size, wishes.title, platform::machineFolder(), wishes.missingExtension);
    if (screen.display.empty()) throw std::runtime_error("neither Xephyr nor Xvfb starts");
    enter(screen);
    setResolution();
    const QApplication application(count, values);
    startCompanion({"openbox", "--sm-disable", "--config-file", "/etc/xdg/openbox/rc.xml"});
    if (wishes.hasTray) {
        startCompanion({"trayer", "--edge", "bottom", "--align", "right", "--widthtype", "request",
                        "--heighttype", "pixel", "--height", "26"});
    }
    Desktop desktop(QString::fromStdString(wishes.note));
    showWhole(desktop);
    setScreen(screen);
    std::printf("%s\n", screen.display.c_str());

    QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [] {
        char ignored[256];
        if (::read(STDIN_FILENO, ignored, sizeof(ignored)) <= 0) QApplication::quit();
    });
    QApplication::exec();
    setScreen({});
    return 0;
}

} // namespace

int main(int count, char** values) {
    Wishes wishes;
    const Options options{{{"--size", &wishes.size},
                           {"--title", &wishes.title},
                           {"--note", &wishes.note},
                           {"--picture", &wishes.picture},
                           {"--without", &wishes.missingExtension}},
                          {{"--tray", &wishes.hasTray}}};
    if (!options.read(count, values)) return showHelp(help, count, values);
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    try {
        return wishes.picture.empty() ? show(count, values, wishes)
                                      : takePicture(count, values, wishes.picture);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "screen: %s\n", error.what());
        return 1;
    }
}
