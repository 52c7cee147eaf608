#include <xcb/shape.h>
#include <QImage>
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <memory>
#include <sstream>
#include <thread>

#include "consent/CustomersWord.h"
#include "interprocess/IpcMessage.h"
#include "platform/desktop/Screen.h"
#include "support/Built.h"
#include "support/CustomerHand.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenReader.h"
#include "support/SpokenService.h"
#include "system/UsersFolder.h"
#include "ui/UiMain.h"
#include "widgets/Appearance.h"

using namespace interprocess::ipcmessages;
using namespace std::chrono_literals;

namespace {

constexpr char program[] = "VeyradeskUi.exe";

std::string run(const std::string& command) {
    std::string output;
    FILE* const pipe = popen((command + " 2>/dev/null").c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    pclose(pipe);
    return output;
}

void write(const Installation& client, const std::string& parameters) {
    client.writeOwn(std::string(Installation::session) + ',' + parameters);
}

// Of the window that has the user's attention.
std::string titleOfActiveWindow() {
    return run("xdotool getactivewindow getwindowname");
}
int widthOfActiveWindow() {
    const auto geometry = run("xdotool getactivewindow getwindowgeometry --shell");
    const auto width = geometry.find("WIDTH=");
    return width == std::string::npos ? 0 : std::stoi(geometry.substr(width + 6));
}
bool chatIsActive() {
    return Installation::waitFor([] { return widthOfActiveWindow() == appearance::chatWidth; }, 20s);
}
// Whoever answers has read it.
bool dialogIsActive(const std::string& title = "Veyradesk") {
    const bool isActive = Installation::waitFor(
        [&] {
            return widthOfActiveWindow() != appearance::chatWidth && titleOfActiveWindow().find(title) == 0;
        },
        20s);
    std::this_thread::sleep_for(1s);
    return isActive;
}

void press(const std::string& keys) {
    run("xdotool key " + keys);
}

QImage takePicture(const Installation& client) {
    const auto file = (client.machine().folder() / "picture.png").string();
    run(built("tools/screen") + " --picture " + file);
    return QImage(QString::fromStdString(file));
}

bool frameIsShown(const Installation& client, bool isShown) {
    return Installation::waitFor(
        [&] {
            const auto picture = takePicture(client);
            const bool corners =
                picture.pixelColor(2, 2) == appearance::frame &&
                picture.pixelColor(picture.width() - 4, picture.height() - 4) == appearance::frame;
            // A maximised window's lines begin there.
            const bool hidesText = picture.pixelColor(3, picture.height() / 2) == appearance::frame;
            return corners == isShown && !hidesText;
        },
        20s);
}

std::string pasted() {
    return run("timeout 5 xclip -selection clipboard -o");
}

// Has copied something, and gives it to nobody before it is told to.
class SlowOwner {
public:
    SlowOwner() {
        const auto window = xcb_generate_id(_screen.connection());
        xcb_create_window(_screen.connection(), XCB_COPY_FROM_PARENT, window, _screen.root(), 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_set_selection_owner(_screen.connection(), window, _screen.findAtom("CLIPBOARD"),
                                XCB_CURRENT_TIME);
        xcb_flush(_screen.connection());
    }

    // To who has asked for it, which takes two questions.
    void give(const std::string& text) const {
        const auto utf8 = _screen.findAtom("UTF8_STRING");
        for (bool isGiven = false; !isGiven;) {
            const platform::XcbReply<xcb_generic_event_t> event(xcb_wait_for_event(_screen.connection()));
            if ((event->response_type & 0x7f) != XCB_SELECTION_REQUEST) continue;
            const auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
            isGiven = request.target == utf8;
            if (isGiven)
                xcb_change_property(_screen.connection(), XCB_PROP_MODE_REPLACE, request.requestor,
                                    request.property, utf8, 8, text.size(), text.data());
            else
                xcb_change_property(_screen.connection(), XCB_PROP_MODE_REPLACE, request.requestor,
                                    request.property, XCB_ATOM_ATOM, 32, 1, &utf8);
            xcb_selection_notify_event_t answer{};
            answer.response_type = XCB_SELECTION_NOTIFY;
            answer.requestor = request.requestor;
            answer.selection = request.selection;
            answer.target = request.target;
            answer.property = request.property;
            xcb_send_event(_screen.connection(), 0, request.requestor, 0,
                           reinterpret_cast<const char*>(&answer));
            xcb_flush(_screen.connection());
        }
    }

private:
    const platform::Screen _screen;
};

// The customer's windows on a screen of their own, with a service that speaks for the test.
struct Windows {
    Windows() : Windows(R"("ChatEnabled":1,"ApplicationType":1)") { REQUIRE(chatIsActive()); }
    explicit Windows(const std::string& parameters, const std::string& size = "1280x800", int dpi = 96)
        : screen(size), service(client) {
        run("echo Xft.dpi: " + std::to_string(dpi) + " | xrdb -nocpp -merge");
        client.install(built("bin/VeyradeskUi.exe"), program);
        client.install(built("bin/QDMInputHook32.dll"), "QDMInputHook32.dll");
        write(client, parameters);
        process = static_cast<pid_t>(client.start(program));
        REQUIRE(service.hasWindows());
    }

    const Installation client;
    const MachineScreen screen;
    SpokenService service;
    pid_t process = 0;
};

// A red window over others, as long as this lives.
class Cover {
public:
    explicit Cover(const std::string& options)
        : _program(popen(("echo $$; exec setpriv --pdeathsig TERM xterm -T cover -bg red " + options +
                          " -e sleep 1000 2> /dev/null")
                             .c_str(),
                         "re")) {
        REQUIRE(std::fscanf(_program, "%d", &_process) == 1);
    }
    ~Cover() {
        kill(_process, SIGTERM);
        pclose(_program);
    }
    Cover(const Cover&) = delete;
    Cover& operator=(const Cover&) = delete;

private:
    std::FILE* const _program;
    pid_t _process = 0;
};

DisplayChanged show(std::vector<MonitorRect> monitors) {
    DisplayChanged change;
    for (std::uint32_t i = 0; i < monitors.size(); ++i) change.monitorIDs.push_back(70 + i);
    change.monitorRects = std::move(monitors);
    return change;
}

} // namespace

TEST_CASE("the customer talks, answers, shares, copies and says goodbye in real windows") {
    const ScreenReader reader(program);
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    const MachineScreen screen;
    reader.start();
    write(client, R"("ChatEnabled":1,"ApplicationType":1,"LogLevel":0)");
    SpokenService service(client);
    const auto process = client.start(program);
    const bool isConnected = service.hasWindows();
    INFO(client.log(program));
    REQUIRE(isConnected);
    CHECK(client.waitForExit(client.start(program)) == 1u);

    service.say(chat("1", "Hello!"));
    REQUIRE(chatIsActive());
    run("xdotool type --delay 5 'Good morning'");
    press("Return");
    const auto answer = service.hear<ChatMessage>();
    CHECK(answer.message.value == "Good morning");
    CHECK(answer.ownMessage);

    // The client's answer to a technician's command is nothing that the customer has said.
    service.say(chat("2", "/diag get_log_level"));
    auto level = chat("3", "get_log_level == 2");
    level.ownMessage = true;
    service.say(level);
    service.say(chat("4", "Thank you."));
    CHECK(reader.reads("label: Thank you."));
    CHECK(reader.text("label: ").find("log_level") == std::string::npos);

    // Nobody answers for the customer, as in a component test.
    service.say(ChangeMockUiAnswer{3, true});
    service.say(EndSessionRequest{});
    // The customer is still typing when the question comes.
    service.say(FileBrowserPermissionRequest{});
    REQUIRE(dialogIsActive());
    press("Return space");
    CHECK(service.hearsNothing<FileBrowserPermissionResponse>(300ms));
    CHECK(service.hearsNothing<CustomerCloseRequest>(0ms));
    // The next service asks again. Left open, the first question would refuse what the second one has
    // granted.
    service.say(FileBrowserPermissionRequest{});
    std::this_thread::sleep_for(1s);
    REQUIRE(dialogIsActive());
    press("Tab Return");
    CHECK_FALSE(service.hear<FileBrowserPermissionResponse>().decline);
    REQUIRE(chatIsActive());
    CHECK(service.hearsNothing<FileBrowserPermissionResponse>(0ms));
    service.say(RemoteControlPermissionRequest{"Ann", {}});
    REQUIRE(dialogIsActive("“Ann” is here to help"));
    press("Escape");
    const auto refusal = service.hear<RemoteControlPermissionResponse>();
    CHECK(refusal.decline);
    CHECK_FALSE(refusal.timeout);
    REQUIRE(chatIsActive());
    service.say(ProxyPasswordRequest{"proxy:3128", "somebody"});
    REQUIRE(dialogIsActive());
    run("xdotool type --delay 5 ann");
    run("xdotool key Tab type --delay 5 secret");
    press("Return");
    const auto credentials = service.hear<ProxyPasswordResponse>();
    CHECK(credentials.from == "somebody");
    CHECK(credentials.username == L"ann");
    CHECK(credentials.password == L"secret");

    const MonitorRect everything{0, 0, 1280, 800};
    service.say(TechnicianAccess{true, true});
    service.say(show({everything}));
    CHECK(frameIsShown(client, true));
    REQUIRE(chatIsActive());
    // The pause button is the first one after the text and its button.
    press("Tab Tab");
    press("space");
    CHECK(service.hear<ScreenShare>().state == ScreenShareState::CustomerPaused);
    CHECK(frameIsShown(client, false));
    // What the technician has copied before comes too late.
    service.say(EnableClipboardSyncRequest{true});
    service.say(SetTextClipboardRequest{"during the pause", true});
    CHECK_FALSE(service.hear<SetTextClipboardResponse>().forcePaste);
    service.say(EnableClipboardSyncRequest{false});
    // Nobody takes back what they can't have read yet.
    std::this_thread::sleep_for(1s);
    press("space");
    CHECK(service.hear<ScreenShare>().state == ScreenShareState::CustomerResumed);
    CHECK(frameIsShown(client, true));
    service.say(show({}));
    CHECK(frameIsShown(client, false));

    run("printf 'before' | xclip -selection clipboard >/dev/null");
    // It takes the clipboard only after it has returned.
    REQUIRE(Installation::waitFor([] { return pasted() == "before"; }));
    service.say(EnableClipboardSyncRequest{true});
    service.say(SetTextClipboardRequest{"from the technician \U0001F600", true});
    CHECK(service.hear<SetTextClipboardResponse>().forcePaste);
    CHECK(pasted() == "from the technician \U0001F600");
    run("printf 'gr\u00fc\u00dfe \U0001F600' | xclip -selection clipboard >/dev/null");
    CHECK(service.hear<ClipboardChanged>().text == "gr\u00fc\u00dfe \U0001F600");
    run("head -c 5000000 /dev/zero | tr '\\0' x | xclip -selection clipboard >/dev/null");
    CHECK(service.hear<ClipboardChanged>().text == std::string(5'000'000, 'x'));
    run("printf 'no text' | xclip -selection clipboard -t image/png >/dev/null");
    CHECK(service.hearsNothing<ClipboardChanged>(500ms));
    // The technician may have it only if they might when it was copied.
    const SlowOwner slow;
    std::this_thread::sleep_for(500ms);
    const auto copied = static_cast<std::int64_t>(GetTickCount64());
    std::this_thread::sleep_for(500ms);
    slow.give("late");
    const auto late = service.hear<ClipboardChanged>();
    CHECK(late.text == "late");
    CHECK(late.copiedAfter.value_or(copied) < copied);
    // Whoever copies and then hangs stops neither the windows nor the next one who copies.
    const SlowOwner hanging;
    service.say(chat("5", "Are you still there?"));
    CHECK(reader.reads("label: Are you still there?"));
    run("xdotool type --delay 5 Yes");
    press("Return");
    CHECK(service.hear<ChatMessage>().message.value == "Yes");
    run("printf 'next' | xclip -selection clipboard >/dev/null");
    CHECK(service.hear<ClipboardChanged>().text == "next");
    // What the customer has copied stays theirs, and what the technician has put there goes.
    service.say(EnableClipboardSyncRequest{false});
    service.say(SetTextClipboardRequest{"too late", true});
    CHECK_FALSE(service.hear<SetTextClipboardResponse>().forcePaste);
    CHECK(pasted() == "next");
    service.say(EnableClipboardSyncRequest{true});
    service.say(SetTextClipboardRequest{"a password", true});
    CHECK(service.hear<SetTextClipboardResponse>().forcePaste);
    CHECK(pasted() == "a password");
    service.say(EnableClipboardSyncRequest{false});
    CHECK(Installation::waitFor([] { return pasted().empty(); }));

    // What people copy is nobody else's business.
    for (const auto* const log : {program, "VeyradeskService.exe"}) {
        CHECK(client.log(log).find("ClipboardChanged") != std::string::npos);
        CHECK(client.log(log).find("from the technician") == std::string::npos);
        CHECK(client.log(log).find("xxxxx") == std::string::npos);
    }

    // Leaving ends the session, after a question.
    REQUIRE(chatIsActive());
    press("Escape");
    REQUIRE(dialogIsActive());
    press("Return Escape");
    REQUIRE(chatIsActive());
    service.say(EnableClipboardSyncRequest{true});
    CHECK(service.hearsNothing<CustomerCloseRequest>(300ms));
    // Nor does anybody wait for a text then.
    const SlowOwner silent;
    press("Escape");
    REQUIRE(dialogIsActive());
    press("Tab Return");
    CHECK_FALSE(service.hear<CustomerCloseRequest>().logoff);
    service.say(QuitRequest{});
    CHECK(client.waitForExit(process, 10s) == 0u);
}

TEST_CASE_METHOD(Windows,
                 "what is typed before a question could be read allows nothing, however late it arrives") {
    // How long the question stands there before the windows are held up.
    for (const auto moment : {0ms, 50ms, 150ms}) {
        INFO(moment.count());
        // Whoever rests has the keyboard in the question at once.
        std::this_thread::sleep_for(2s);
        service.say(FileBrowserPermissionRequest{});
        REQUIRE(Installation::waitFor([] { return widthOfActiveWindow() != appearance::chatWidth; }, 20s));
        std::this_thread::sleep_for(moment);
        kill(process, SIGSTOP);
        press("Tab Return");
        std::this_thread::sleep_for(1s);
        kill(process, SIGCONT);
        CHECK(service.hear<FileBrowserPermissionResponse>().decline);
        REQUIRE(chatIsActive());
    }
}

TEST_CASE(
    "with letters twice as large the place to write is in reach on a laptop, also beside the sharing bar") {
    const std::string size = GENERATE("1366x768", "1280x800");
    const Windows windows(R"("ChatEnabled":1,"ApplicationType":1,"Lang":"de")", size, 192);
    windows.service.say(TechnicianAccess{true, true});
    struct Place {
        int width = 0, height = 0, top = 0;
    };
    // Also the lines around the shared screen, which are thin.
    const auto find = [](auto isWanted) {
        Place found;
        CHECK(Installation::waitFor([&] {
            std::istringstream lines(
                run("for window in $(xdotool search --onlyvisible --class VeyradeskUi); do"
                    " eval $(xdotool getwindowgeometry --shell $window);"
                    " echo $WIDTH $HEIGHT $Y; done"));
            for (Place place; lines >> place.width >> place.height >> place.top;)
                if (isWanted(place)) found = place;
            return found.width > 0;
        }));
        return found;
    };
    const auto bar = find([](const Place& place) { return place.height > 20 && place.height < 120; });
    std::this_thread::sleep_for(1s);
    auto chat = find([](const Place& place) { return place.width == 800; });
    // It counts the title twice.
    chat.top -= 22;
    INFO(chat.top << " + " << chat.height << ", " << bar.top);
    CHECK(chat.top >= 0);
    CHECK(chat.top + chat.height <= bar.top);
    // So does what a file is chosen with.
    press("shift+Tab space");
    REQUIRE(dialogIsActive("Open"));
    const auto files = find([](const Place& place) { return place.width > 1000; });
    CHECK(files.top - 22 + files.height <= bar.top);
}

TEST_CASE(
    "What a technician copies behind a closed screen is there when it opens, unless it is paused then") {
    Windows windows;
    auto& service = windows.service;
    const bool isPaused = GENERATE(false, true);
    run("printf 'mine' | xclip -selection clipboard >/dev/null");
    REQUIRE(Installation::waitFor([] { return pasted() == "mine"; }));
    service.say(EnableClipboardSyncRequest{true});
    windows.client.play("lock");
    service.say(SetTextClipboardRequest{"theirs", true});
    CHECK_FALSE(service.hear<SetTextClipboardResponse>().forcePaste);
    // A click that was still on its way.
    if (isPaused) consent::CustomersWord::in(windows.client.folder()).add(consent::No::Refused);
    windows.client.play("unlock");
    CHECK(Installation::waitFor([] { return pasted() == "theirs"; }, 3s) == !isPaused);
}

TEST_CASE("files go where the customer says, with the keyboard alone") {
    const ScreenReader reader(program);
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    const MachineScreen screen;
    reader.start();
    // The chat was off at the client's first start.
    std::ofstream(client.folder() / "mandatory.json") << R"({"ChatEnabled":0})";
    write(client, R"("ChatEnabled":1)");
    SpokenService service(client);
    const auto process = client.start(program);
    REQUIRE(service.hasWindows());
    const auto offer = [&](const char* guid, bool isAutoDownload = false) {
        FileTransferItem item;
        item.info.guid = guid;
        item.info.sender = "Ann";
        item.info.name = item.info.path = "C:\\tools\\fix.exe";
        item.info.size = 2048;
        item.info.isAutoDownload = isAutoDownload;
        item.info.status = common::FileTransferInfo::Status::New;
        service.say(item);
        return item;
    };

    auto first = offer("one");
    // Back over the button for files and the one that cancels.
    reader.pressButton("Download", "shift+Tab shift+Tab shift+Tab");
    REQUIRE(dialogIsActive("Save As"));
    const auto target = (client.machine().folder() / "mended.exe").string();
    press("ctrl+a");
    run("xdotool type --delay 5 '" + target + "'");
    press("Return");
    const auto download = service.hear<FileTransferDownload>();
    CHECK(download.fileGuid == "one");
    CHECK(download.path == target);
    first.info.status = common::FileTransferInfo::Status::Finished;
    service.say(first);

    offer("two");
    reader.pressButton("Cancel", "shift+Tab shift+Tab");
    REQUIRE(dialogIsActive("File Transfer"));
    press("Tab Return");
    CHECK(service.hear<FileTransferCancelled>().fileGuid == "two");

    reader.pressButton("Send file", "shift+Tab");
    REQUIRE(dialogIsActive("Open"));
    run("xdotool type --delay 5 '" + (client.folder() / "params.json").string() + "'");
    press("Return");
    CHECK(service.hear<FileSendRequest>().path == (client.folder() / "params.json").string());

    // Where nobody has to sit, nobody has to choose either.
    offer("three", true);
    const auto taken = service.hear<FileTransferDownload>();
    CHECK(taken.fileGuid == "three");
    CHECK(std::filesystem::path(taken.path).is_absolute());
    CHECK(std::filesystem::path(taken.path).filename() == "fix.exe");
    CHECK(taken.replacedTime == 0);

    // A question that is open keeps nobody from leaving.
    reader.pressButton("Send file", "shift+Tab");
    REQUIRE(dialogIsActive("Open"));
    service.say(QuitRequest{});
    CHECK(client.waitForExit(process) == 0u);
}

TEST_CASE("the windows wait some seconds for a service that has gone") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    const MachineScreen screen;
    auto service = std::make_unique<SpokenService>(client);
    const auto process = client.start(program);
    REQUIRE(service->hasWindows());
    service.reset();
    const auto start = std::chrono::steady_clock::now();
    CHECK(client.waitForExit(process) == 0u);
    CHECK(std::chrono::steady_clock::now() - start > solvane::ui::patience - 2s);
    CHECK(client.log(program).find("Waiting for service connection timed out") != std::string::npos);
}

TEST_CASE("what the customer has decided is not lost with the service that has heard it") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    const MachineScreen screen;
    write(client, R"("ChatEnabled":1,"ApplicationType":1)");
    auto service = std::make_unique<SpokenService>(client);
    const auto process = client.start(program);
    REQUIRE(service->hasWindows());
    service->say(TechnicianAccess{true, true});
    service->say(show({{0, 0, 1280, 800}}));
    REQUIRE(frameIsShown(client, true));
    service->say(chat("1", "Hello!"));
    REQUIRE(chatIsActive());
    press("Tab Tab");
    press("space");
    REQUIRE(service->hear<ScreenShare>().state == ScreenShareState::CustomerPaused);
    press("Tab Escape");
    REQUIRE(dialogIsActive());
    press("Tab Return");
    service->hear<CustomerCloseRequest>();

    const auto word = consent::CustomersWord::in(client.folder());
    CHECK(word.stands(consent::No::Refused));
    CHECK(word.stands(consent::No::Ended));
    service->say(QuitRequest{});
    CHECK(client.waitForExit(process) == 0u);
}

TEST_CASE_METHOD(Windows, "who does not look at the screen can be paused too, and there is a way back") {
    const auto press = [&] {
        // The pause button is the first one after the text and its button.
        run("xdotool key Tab Tab space shift+Tab shift+Tab");
        return service.hear<ScreenShare>().state;
    };
    service.say(TechnicianAccess{true, true});
    service.say(show({{0, 0, 1280, 800}}));
    REQUIRE(frameIsShown(client, true));
    service.say(TechnicianAccess{true});
    CHECK(press() == ScreenShareState::CustomerPaused);
    // The picture has come and gone meanwhile.
    service.say(TechnicianAccess{true, true, true});
    service.say(show({}));
    // Nothing takes a pause back in the moment that it comes forward.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    CHECK(press() == ScreenShareState::CustomerResumed);
}

TEST_CASE("without a chat the keyboard pauses and ends in the sharing bar, also after a question") {
    Windows windows(R"("ChatEnabled":0,"ApplicationType":1)");
    auto& service = windows.service;
    const auto hasKeyboard = [] {
        return Installation::waitFor(
            [] { return run("xdotool getwindowfocus getwindowname").find("Veyradesk") == 0; }, 20s);
    };
    REQUIRE(hasKeyboard());
    service.say(RemoteControlPermissionRequest{"Ann", {}});
    REQUIRE(dialogIsActive("“Ann” is here to help"));
    press("Tab Return");
    REQUIRE_FALSE(service.hear<RemoteControlPermissionResponse>().decline);
    service.say(TechnicianAccess{true, true});
    REQUIRE(hasKeyboard());
    // Whoever was typing on the desktop has pressed nothing.
    press("space Return");
    CHECK(service.hearsNothing<ScreenShare>(1s));
    press("Tab space");
    CHECK(service.hear<ScreenShare>().state == ScreenShareState::CustomerPaused);
    press("Tab space");
    REQUIRE(dialogIsActive());
    press("Tab Return");
    service.hear<CustomerCloseRequest>();
}

TEST_CASE_METHOD(Windows, "no question answers itself behind the lock") {
    service.say(FileBrowserPermissionRequest{});
    REQUIRE(dialogIsActive());
    client.play("lock");
    CHECK(service.hearsNothing<FileBrowserPermissionResponse>(appearance::untilNo + 1s));
    client.play("unlock");
    CHECK(service.hear<FileBrowserPermissionResponse>().decline);
}

TEST_CASE_METHOD(Windows, "a question lies above a full-screen program") {
    const Cover program("-fullscreen");
    REQUIRE(Installation::waitFor([] { return titleOfActiveWindow().find("cover") == 0; }));
    service.say(RemoteControlPermissionRequest{"Ann", {}});
    // Somebody plays there, so that it doesn't get the keyboard.
    const auto isSeen = [&] {
        run("xdotool key shift");
        const auto picture = takePicture(client);
        int others = 0;
        for (int x = 300; x < 980; x += 10)
            for (int y = 100; y < 700; y += 10) others += picture.pixelColor(x, y) != Qt::red;
        return others > 100;
    };
    CHECK(Installation::waitFor(isSeen, 5s));
    CHECK(titleOfActiveWindow() == "cover\n");
}

TEST_CASE_METHOD(Windows, "the first click on a question counts, also over a program in use") {
    service.say(RemoteControlPermissionRequest{"Ann", {}});
    REQUIRE(dialogIsActive("“Ann” is here to help"));
    std::istringstream place(
        run("xwininfo -id $(xdotool getactivewindow) | awk '/Absolute|Width|Height/ {print $NF}'"));
    int x = 0, y = 0, width = 0, height = 0;
    place >> x >> y >> width >> height;
    const Cover program("-maximized");
    const auto isInUse = [] { return titleOfActiveWindow().find("cover") == 0; };
    REQUIRE(Installation::waitFor(isInUse));
    run("xdotool mousemove 100 100 click 1");
    std::this_thread::sleep_for(1s);
    // The program goes by itself, and does not come back with the question.
    run("xdotool getactivewindow windowminimize");
    REQUIRE(dialogIsActive("“Ann” is here to help"));
    CHECK(takePicture(client).pixelColor(100, 100) != Qt::red);
    run("wmctrl -a cover");
    REQUIRE(Installation::waitFor(isInUse));
    std::this_thread::sleep_for(1s);
    run("xdotool mousemove " + std::to_string(x + width - 40) + ' ' + std::to_string(y + height - 24) +
        " click 1");
    CHECK(service.hear<RemoteControlPermissionResponse>().decline);
}

TEST_CASE_METHOD(Windows, "a click on a question counts, however often a technician chooses monitors") {
    service.say(TechnicianAccess{true, true});
    service.say(FileBrowserPermissionRequest{});
    REQUIRE(dialogIsActive());
    // Across the yellow frame.
    run("xdotool getactivewindow windowmove 0 300");
    for (std::uint32_t i = 0; i < 20; ++i) {
        auto monitor = show({{0, 0, 1280, 800}});
        monitor.monitorIDs = {i % 2};
        service.say(monitor);
        // The frame comes at other moments than the question looks for what covers it.
        std::this_thread::sleep_for(130ms);
        if (i == 15)
            run("eval $(xdotool getactivewindow getwindowgeometry --shell); xdotool mousemove --window "
                "$WINDOW $((WIDTH - 40)) $((HEIGHT - 24)) click 1");
    }
    const auto answer = service.hear<FileBrowserPermissionResponse>();
    CHECK(answer.decline);
    CHECK_FALSE(answer.timeout);
}

TEST_CASE_METHOD(Windows,
                 "who has closed the screen finds there what was copied for them, and tells nothing") {
    service.say(EnableClipboardSyncRequest{true});
    client.play("lock");
    service.say(SetTextClipboardRequest{"for whoever comes back", true});
    CHECK_FALSE(service.hear<SetTextClipboardResponse>().forcePaste);
    // Another user does, who works here meanwhile.
    run("printf private | xclip -selection clipboard -i > /dev/null");
    CHECK(service.hearsNothing<ClipboardChanged>(1500ms));
    CHECK(pasted() == "private");
    client.play("unlock");
    CHECK(Installation::waitFor([] { return pasted() == "for whoever comes back"; }, 5s));
    CHECK(service.hearsNothing<ClipboardChanged>(500ms));
}

TEST_CASE_METHOD(Windows, "who types in another program has answered no question") {
    const Cover program("-geometry 20x5+0+0");
    const auto isInUse = [] { return titleOfActiveWindow().find("cover") == 0; };
    REQUIRE(Installation::waitFor([&] { return run("wmctrl -a cover"), isInUse(); }));
    service.say(RemoteControlPermissionRequest{"Ann", {}});
    // Nor has their time begun.
    for (auto second = 0s; second < appearance::untilYes + 3s; ++second) {
        press("Tab Return");
        CHECK(service.hearsNothing<RemoteControlPermissionResponse>(1s));
    }
    CHECK(isInUse());
    run("wmctrl -a Ann");
    REQUIRE(dialogIsActive("“Ann” is here to help"));
    press("Tab Return");
    CHECK_FALSE(service.hear<RemoteControlPermissionResponse>().decline);
}

TEST_CASE("windows that crash leave a report") {
    const Windows windows(R"("MonitoringUrl":"https://127.0.0.1:9","MonitoringToken":"token")");
    windows.service.say(DiagCommand{SimulateCrash{}});
    CHECK(windows.client.waitForExit(windows.process) != 0u);
    const auto reports =
        common::util::usersFoldersIn(windows.client.folder()).ofWindows / "UiApplicationCrashReportDB";
    CHECK(Installation::waitFor([&] {
        std::error_code missing;
        for (const auto& file : std::filesystem::recursive_directory_iterator(reports, missing)) {
            if (file.is_regular_file() && file.file_size() > 1000) return true;
        }
        return false;
    }));
}

TEST_CASE("without a screen the windows say so and end") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), program);
    CHECK(client.waitForExit(client.start(program)) == 1u);
    CHECK(client.log(program).find("There is no screen to show windows on.") != std::string::npos);
}
