// The customer's two buttons, while others do their worst to the windows that have them.

#include <QImage>
#include <catch2/catch.hpp>
#include <csignal>
#include <functional>
#include <memory>
#include <regex>

#include "interprocess/IpcMessage.h"
#include "platform/desktop/ExtraInfo.h"
#include "screen/input/Marker.h"
#include "screen/input/MouseInjector.h"
#include "support/Contents.h"
#include "support/CustomerHand.h"
#include "support/HostPrograms.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/SpokenService.h"
#include "widgets/Appearance.h"

using namespace interprocess::ipcmessages;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr char program[] = "VeyradeskUi.exe";

QImage takePicture(const Installation& client) {
    const auto file = (client.machine().folder() / "picture.png").string();
    runOnHost(built("tools/screen") + " --picture " + file);
    return QImage(QString::fromStdString(file));
}

// The sharing bar lies at the bottom of the screen; the one filled button in it ends the session.
QPoint findEndButton(const Installation& client, int aboveBottom = 30) {
    const auto picture = takePicture(client);
    const int y = picture.height() - aboveBottom;
    int width = 0;
    for (int x = 0; x < picture.width(); ++x) {
        width = picture.pixelColor(x, y) == appearance::endButton ? width + 1 : 0;
        if (width == 6) return {x, y};
    }
    return {};
}

void click(const QPoint& place) {
    runOnHost("xdotool mousemove " + std::to_string(place.x()) + ' ' + std::to_string(place.y()) +
              " click 1");
}

std::string repeated(const std::string& text, int count) {
    std::string result;
    for (int i = 0; i < count; ++i) result += text;
    return result;
}

// Whether the technician still gets something onto the customer's computer.
bool pastesIn(const StandIn& servers, const std::string& text) {
    return Installation::waitFor(
        [&] {
            servers.tell("clipboard 1 " + text);
            return outputOf("timeout 2 xclip -selection clipboard -o") == text;
        },
        5s);
}

// The client's windows in a session in which the screen is shared.
struct WindowsAtWork {
    explicit WindowsAtWork(const Installation& client) : service(client) {
        client.writeOwn(std::string(Installation::session) + R"(,"ChatEnabled":1,"ApplicationType":1)");
        client.start(program);
        REQUIRE(service.hasWindows());
        service.say(TechnicianAccess{true, true});
        monitors.monitorIDs = {0};
        monitors.monitorRects = {{0, 0, 1280, 800}};
        service.say(monitors);
        REQUIRE(Installation::waitFor([&] { return !(end = findEndButton(client)).isNull(); }));
    }

    SpokenService service;
    DisplayChanged monitors;
    // The button's place.
    QPoint end;
};

} // namespace

TEST_CASE("The buttons that pause and end lie above every program, and the tray's icon brings the chat") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    std::unique_ptr<std::FILE, decltype(&pclose)> other(nullptr, &pclose);
    // The program ends with it.
    const MachineScreen screen("1280x800 --tray");
    const WindowsAtWork windows(client);
    const auto isChatActive = [] {
        return Installation::waitFor([] {
            return outputOf("xdotool getactivewindow getwindowgeometry").find("400x") != std::string::npos;
        });
    };
    REQUIRE(isChatActive());

    other.reset(popen("exec setpriv --pdeathsig TERM xev -geometry 900x600 -event button > /dev/null", "w"));
    runOnHost("xdotool search --sync --onlyvisible --name 'Event Tester' windowactivate --sync");
    for (const std::string state :
         {"toggle,fullscreen", "toggle,fullscreen", "add,maximized_vert,maximized_horz"}) {
        INFO(state);
        runOnHost("wmctrl -r :ACTIVE: -b " + state);
        std::this_thread::sleep_for(500ms);
        CHECK(findEndButton(client) == windows.end);
    }
    // The only icon there.
    click({1280 - 12, 800 - 12});
    CHECK(isChatActive());

    // A technician can change the screen, too.
    const auto findChat = [] {
        const auto text = outputOf("xdotool getactivewindow getwindowgeometry --shell");
        const auto valueOf = [&](const std::string& name) {
            const auto found = text.find(name + '=');
            return found == std::string::npos ? -1 : std::stoi(text.substr(found + name.size() + 1));
        };
        return QRect(valueOf("X"), valueOf("Y"), valueOf("WIDTH"), valueOf("HEIGHT"));
    };
    runOnHost(
        "xrandr --newmode small 25 640 656 752 800 480 490 492 525; xrandr --addmode screen small; "
        "xrandr --output screen --mode small");
    CHECK(Installation::waitFor([&] { return !findEndButton(client).isNull(); }));
    // The chat comes along.
    CHECK(Installation::waitFor([&] { return QRect(0, 0, 640, 480).contains(findChat()); }));
}

TEST_CASE("What a technician presses does nothing in these windows, however it gets there") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    std::unique_ptr<std::FILE, decltype(&pclose)> other(nullptr, &pclose);
    // The program ends with it.
    const MachineScreen screen("1280x800");
    WindowsAtWork windows(client);
    const QPoint pause = windows.end - QPoint(50, 0);

    // Nobody looks where it goes.
    QDMMouseInjector technician;
    const auto press = [&](const QPoint& place) {
        for (const DWORD flag : {MOUSEEVENTF_MOVE, MOUSEEVENTF_LEFTDOWN, MOUSEEVENTF_LEFTUP})
            technician.inject({MOUSEEVENTF_ABSOLUTE | MOUSEEVENTF_VIRTUALDESK | flag, place.x(), place.y()});
    };
    press(pause);
    CHECK(windows.service.hearsNothing<ScreenShare>(1s));
    constexpr WORD returnKey = 0x1C;
    INPUT key{INPUT_KEYBOARD, {0, returnKey, 0, 0, injectionMarker}};
    runOnHost("xdotool key Tab");
    for (const DWORD flag : {DWORD{0}, KEYEVENTF_KEYUP}) {
        key.ki.dwFlags = KEYEVENTF_SCANCODE | flag;
        SendInput(1, &key, sizeof(key));
    }
    CHECK(windows.service.hearsNothing<ScreenShare>(1s));

    click(pause);
    CHECK(windows.service.hear<ScreenShare>().state == ScreenShareState::CustomerPaused);

    // Any program can send the sign by which the technician's are known.
    const auto send = [](ULONG_PTR sign) {
        platform::sendExtraInfo(platform::ownScreen(), sign);
        xcb_flush(platform::ownScreen().connection());
        std::this_thread::sleep_for(1s);
    };
    send(injectionMarker);
    CustomerHand().click();
    CHECK(windows.service.hear<ScreenShare>().state == ScreenShareState::CustomerResumed);
    send(0);

    // Nor does a menu that the customer has left open keep the technician from other programs.
    const auto pressed = client.machine().folder() / "pressed";
    other.reset(popen(("exec setpriv --pdeathsig TERM stdbuf -oL xev -geometry 200x200+0+0 -event button > " +
                       pressed.string())
                          .c_str(),
                      "w"));
    // Where the customer writes.
    runOnHost(
        "xdotool search --sync --onlyvisible --name 'Event Tester' > /dev/null; xdotool mousemove 630 702 "
        "click 3");
    std::this_thread::sleep_for(1s);
    CHECK(Installation::waitFor([&] {
        press({100, 100});
        return contains(contentsOf(pressed), "ButtonPress");
    }));
}

TEST_CASE("Whatever others send, and however much, a click pauses or ends at once") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    const MachineScreen screen;
    WindowsAtWork windows(client);
    auto& [service, monitors, end] = windows;
    const QPoint pause = end - QPoint(50, 0);

    int count = 0;
    const auto line = [&](const std::string& text) { service.say(chat(std::to_string(++count), text)); };
    const std::pair<const char*, std::function<void()>> floods[] = {
        {"markup",
         [&] {
             for (int i = 0; i < 200; ++i) line(repeated("<b>a</b>b", 2200));
         }},
        {"nested markup",
         [&] {
             for (int i = 0; i < 200; ++i) line(repeated("<i><b>a", 2800));
         }},
        {"pictures",
         [&] {
             for (int i = 0; i < 40; ++i) line(repeated("\U0001F600\U0001F468\u200D", 8'000));
         }},
        {"lines",
         [&] {
             for (int i = 0; i < 10'000; ++i) line("Hello?");
         }},
        {"notices",
         [&] {
             for (int i = 0; i < 5'000; ++i) {
                 SystemMessage notice;
                 notice.messageId = std::to_string(++count);
                 notice.message = i % 2 ? common::SystemMessage::SessionRecording
                                        : common::SystemMessage::SessionRecordingStopped;
                 service.say(notice);
             }
         }},
        {"files",
         [&] {
             for (int i = 0; i < 1'000; ++i) {
                 FileTransferItem item;
                 item.info.guid = std::to_string(++count);
                 item.info.sender = "Ann";
                 item.info.name = item.info.path = "fix.exe";
                 item.info.status = common::FileTransferInfo::Status::New;
                 service.say(item);
             }
         }},
        {"questions",
         [&] {
             for (int i = 0; i < 300; ++i) {
                 service.say(FileBrowserPermissionRequest{});
                 service.say(RemoteControlPermissionRequest{"Ann", {}});
             }
         }},
        {"screens",
         [&] {
             for (int i = 0; i < 5'000; ++i) service.say(monitors);
         }},
    };
    for (const auto& [name, flood] : floods) {
        INFO(name);
        flood();
        std::this_thread::sleep_for(300ms);
        for (const auto state : {ScreenShareState::CustomerPaused, ScreenShareState::CustomerResumed}) {
            const auto start = Clock::now();
            click(pause);
            CHECK(service.hear<ScreenShare>().state == state);
            CHECK(Clock::now() - start < 2s);
            // A double click would count as one, also a slow one.
            std::this_thread::sleep_for(900ms);
        }
    }
    // A question leads to the end. Who answers has seen it.
    const auto start = Clock::now();
    click(end);
    std::this_thread::sleep_for(700ms);
    runOnHost("xdotool key Tab Return");
    service.hear<CustomerCloseRequest>();
    CHECK(Clock::now() - start < 2s);
}

TEST_CASE("Who does not look is paused like anybody else") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const auto& client = session.client;
    const auto& servers = session.backend;
    servers.tell("pick-up 1 Eve");
    servers.tell("clipboards 1 on");
    QPoint end;
    REQUIRE(Installation::waitFor([&] { return !(end = findEndButton(client)).isNull(); }));
    const auto pastes = [&](const std::string& text) { return pastesIn(servers, text); };
    CHECK(pastes("one"));
    const QPoint pause = end - QPoint(50, 0);
    click(pause);
    CHECK_FALSE(pastes("two"));
    click(pause);
    CHECK(pastes("three"));
}
