// A customer with real windows in a session with a technician: real processes, a real X server, proxy,
// browser and screen reader.

#include <QImage>
#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <thread>

#include "support/Built.h"
#include "support/ScreenReader.h"
#include "support/ScreenSession.h"
#include "support/UserProxy.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto windows = "VeyradeskUi.exe";

// A frame's colour; nothing else on this screen has it.
bool isYellow(const QImage& picture, int x, int y) {
    return picture.pixelColor(x, y) == Qt::yellow;
}

QImage takePicture(const Installation& client) {
    const auto file = (client.machine().folder() / "picture.png").string();
    client.play("picture '" + file + "'");
    return QImage(QString::fromStdString(file));
}

class Terminal {
public:
    explicit Terminal(const std::string& options)
        : _program(popen(("exec setpriv --pdeathsig TERM xterm " + options + " -e cat 2> /dev/null").c_str(),
                         "we")) {
        runOnHost("xdotool search --sync --onlyvisible --class xterm");
    }
    ~Terminal() {
        runOnHost("xdotool search --class xterm windowkill");
        pclose(_program);
    }
    Terminal(const Terminal&) = delete;
    Terminal& operator=(const Terminal&) = delete;

private:
    std::FILE* const _program;
};

// Whether the monitors' own corners, a pair for each, become as they should be.
bool isFramed(const Installation& client, bool left, bool right) {
    return Installation::waitFor([&] {
        const auto picture = takePicture(client);
        return isYellow(picture, 2, 2) == left && isYellow(picture, 636, 796) == left &&
               isYellow(picture, 642, 2) == right && isYellow(picture, 1276, 596) == right;
    });
}

} // namespace

TEST_CASE("A customer's windows bring a session through a proxy, a crash and two monitors") {
    const auto proxy = startSquid("basic");
    const StandIn backend;
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), windows);
    const ScreenReader reader(windows);
    const MachineScreen screen;
    trustAuthority();
    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    backend.tell("open 123456");
    const auto address = backend.url();
    runOnHost("curl -skH 'Host: service.test" + address.substr(address.rfind(':')) + "' '" + address +
              "/downloadApplet?pin=123456' -o '" + (client.folder() / "params.json").string() + "'");
    REQUIRE(client.waitForExit(client.start(service)) == 0u);
    auto process = client.waitForProcess(windows);
    reader.start();

    CHECK(reader.reads("label: Enter your proxy information. (127.0.0.1:"));
    REQUIRE(reader.hasReadQuestion("text: Username:"));
    runOnHost("xdotool type --delay 5 anna");
    runOnHost("xdotool key Tab type --delay 5 geheim");
    runOnHost("xdotool key Return");
    REQUIRE(Installation::waitFor(
        [&] { return backend.tell("customers").find("arrived") != std::string::npos; }));
    const ScreenPage page(backend);
    page.browser().waitFor("document.querySelector('#screen video').videoWidth");

    // Two monitors, one of them taller than the other.
    runOnHost("xrandr --setmonitor left 640/100x800/100+0+0 screen");
    runOnHost("xrandr --setmonitor '*right' 640/100x600/100+640+0 none");
    page.choose("left");
    CHECK(isFramed(client, true, false));
    page.choose("right");
    CHECK(isFramed(client, false, true));
    page.choose("All");
    {
        const Terminal everything("-fullscreen");
        CHECK(isFramed(client, true, true));
    }

    backend.tell("chat 1 Good morning.");
    CHECK(reader.reads("notification: “Alex” messaged you: Good morning."));
    runOnHost("xdotool type --delay 5 'My printer is asleep.'");
    runOnHost("xdotool key Return");
    CHECK(reader.reads("label: My printer is asleep."));
    // Who starts the client again looks for the chat.
    runOnHost("xdotool search --onlyvisible --class VeyradeskUi windowminimize %@");
    CHECK(client.waitForExit(client.start(service)) == 4u);
    CHECK(reader.hasFocus("text: Enter your message here"));
    // The sharing bar comes before the chat or after it.
    const auto readChat = [&] {
        auto lines = reader.text("label: ");
        const std::string bar = "label: Veyradesk Remote Support is sharing your screen.\n";
        const auto place = lines.find(bar);
        return place == std::string::npos ? lines : lines.erase(place, bar.size());
    };
    const auto chat = readChat();
    const auto pause = [&] {
        CHECK(reader.hasFocus("text: Enter your message here"));
        runOnHost("xdotool key Tab Tab space");
    };
    const auto crash = [&] {
        kill(static_cast<pid_t>(process), SIGKILL);
        process = client.waitForProcess(windows, process);
    };
    crash();
    CHECK(reader.reads("label: My printer is asleep."));
    CHECK(isFramed(client, true, true));
    CHECK(readChat() == chat);

    // A pause outlives them, too.
    pause();
    CHECK(isFramed(client, false, false));
    crash();
    CHECK(reader.reads("push button: Resume Sharing"));
    CHECK(isFramed(client, false, false));
    // And the technician's page: who has paused goes on whenever they like.
    page.browser().open("about:blank");
    // Nothing takes a pause back in the moment that it comes forward.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    pause();
    CHECK(reader.reads("push button: Pause Sharing"));
    runOnHost("xdotool key space");
    CHECK(reader.reads("push button: Resume Sharing"));
    page.reload();
    page.browser().waitFor("document.querySelector('#screen select').options.length");
    CHECK(isFramed(client, false, false));
    runOnHost("xdotool key space");
    CHECK(isFramed(client, true, true));
}
