// Whose the customer's keyboard is when something happens on the screen that nobody there has asked for.

#include <catch2/catch.hpp>
#include <sstream>

#include "support/Contents.h"
#include "support/Editor.h"
#include "support/HostPrograms.h"
#include "support/MachineScreen.h"
#include "support/SpokenService.h"

using namespace interprocess::ipcmessages;
using namespace std::chrono_literals;

namespace {

constexpr char program[] = "VeyradeskUi.exe";

FileTransferItem offer(const std::string& guid) {
    FileTransferItem item;
    item.info.guid = guid;
    item.info.sender = "Ann";
    item.info.name = item.info.path = "fix.exe";
    item.info.size = 2048;
    item.info.isAutoDownload = false;
    item.info.status = common::FileTransferInfo::Status::New;
    return item;
}

// The keys go to whichever window has the keyboard at that moment, which is what these tests
// measure. The text stands in single quotes for the shell, so it must contain none itself; a line
// break in it is typed as Return.
void type(const std::string& text) {
    runOnHost("xdotool type --delay 5 '" + text + "'");
}
// Keys separated by spaces are pressed one after the other, those joined by a plus together, as in
// "shift+Tab space".
void press(const std::string& keys) {
    runOnHost("xdotool key " + keys);
}
// Empty while no window is active, because the error message of xdotool is thrown away.
std::string activeWindow() {
    return outputOf("xdotool getactivewindow 2> /dev/null");
}
// Of the client, on the screen.
int countWindows() {
    // Minimised windows don't count. If nothing is found, wc still prints 0, so stoi has a number
    // to read.
    return std::stoi(outputOf("xdotool search --onlyvisible --class VeyradeskUi 2> /dev/null | wc -l"));
}

struct Windows {
    explicit Windows(bool hasChat = true) {
        client.install(built("bin/VeyradeskUi.exe"), program);
        // The text begins with a comma because it continues the settings that
        // Installation::session has begun.
        client.writeOwn(std::string(Installation::session) + R"(,"ChatEnabled":)" + (hasChat ? "1" : "0") +
                        R"(,"ApplicationType":1,"LogLevel":0)");
    }

    // Kept apart from the constructor so that a test can open its editor before the client's
    // windows or after them, which decides who has the keyboard first.
    void start() {
        service.emplace(client);
        client.start(program);
        REQUIRE(service->hasWindows());
        REQUIRE(showsWindows(1));
    }
    // Waits for exactly that many, so a window too many fails as well as one too few.
    static bool showsWindows(int count) {
        return Installation::waitFor([&] { return countWindows() == count; });
    }
    // Once it has the keyboard.
    void ask(const IpcMessage& question) {
        // Noted before the question is sent: if it were read afterwards, the question might
        // already be active and the wait would never see a change. An empty answer doesn't count
        // as one, since for a moment no window may be active.
        const auto before = activeWindow();
        service->say(question);
        REQUIRE(Installation::waitFor([&] {
            const auto window = activeWindow();
            return !window.empty() && window != before;
        }));
    }
    // As long as somebody takes to read it.
    static void read() { std::this_thread::sleep_for(1s); }

    const Installation client;
    const MachineScreen screen;
    std::optional<SpokenService> service;
};

} // namespace

// The sentence is typed in pieces, each half a second after something has happened: "my ", "pass",
// "word ", "is ", "sec", "ret". If a window took the keyboard in between, its piece would be
// missing from the editor's text.
TEST_CASE("whoever is typing in another program goes on there, whatever the technician does") {
    Windows windows;
    const Editor editor(Editor::Kind::Xterm, windows.client.machine().folder());
    windows.start();
    auto& service = *windows.service;
    // Time for a window to take the keyboard.
    const auto typeLater = [](const std::string& text) {
        std::this_thread::sleep_for(500ms);
        type(text);
    };
    typeLater("my ");
    service.say(chat("1", "Hello!"));
    typeLater("pass");
    service.say(offer("2"));
    typeLater("word ");
    // %@ stands for all windows that the search has found. The next message then has to bring the
    // chat back to the screen, but not to the keyboard.
    runOnHost("xdotool search --onlyvisible --class VeyradeskUi windowminimize %@");
    REQUIRE(windows.showsWindows(0));
    service.say(chat("3", "Are you there?"));
    CHECK(windows.showsWindows(1));
    typeLater("is ");

    // Nor does a question take anything of it for an answer.
    service.say(FileBrowserPermissionRequest{});
    typeLater("sec");
    // The Return at the end is the dangerous key: in a question it could press a button, in the
    // chat it would send a message.
    typeLater("ret\n");
    CHECK(editor.text("my password is secret\n") == "my password is secret\n");
    CHECK(service.hearsNothing<ChatMessage>(0ms));
    CHECK(service.hearsNothing<FileBrowserPermissionResponse>(500ms));
}

TEST_CASE("what is written in the chat stays there, whenever a question comes") {
    Windows windows;
    windows.start();
    type("who ");
    windows.service->say(RemoteControlPermissionRequest{"Ann", {}});
    REQUIRE(windows.showsWindows(2));
    type("are you");
    // Gives the question time to take the keyboard, so that a Return that went astray would answer
    // it and be heard below.
    std::this_thread::sleep_for(500ms);
    press("Return");
    CHECK(windows.service->hear<ChatMessage>().message.value == "who are you");
    CHECK(windows.service->hearsNothing<RemoteControlPermissionResponse>(0ms));
}

TEST_CASE("a chat that comes below the mouse takes neither the click nor what is typed then") {
    Windows windows;
    windows.start();
    const Editor editor(Editor::Kind::Xterm, windows.client.machine().folder());
    // The place is counted from the upper left corner of the window, so it hits the chat wherever
    // that stands.
    const auto clickOnChat = [] {
        runOnHost("xdotool search --onlyvisible --class VeyradeskUi mousemove --window %1 200 400 click 1");
    };
    // On a busy computer, a click may come so late that it is meant for the chat.
    for (bool isInTime = false; !isInTime;) {
        runOnHost("xdotool search --onlyvisible --class VeyradeskUi windowminimize %@");
        REQUIRE(windows.showsWindows(0));
        const auto start = std::chrono::steady_clock::now();
        // The time serves as an id, so that each round has one of its own.
        windows.service->say(chat(std::to_string(start.time_since_epoch().count()), "Hello!"));
        REQUIRE(windows.showsWindows(1));
        clickOnChat();
        // Measured after the click, so the time that xdotool itself takes is included and a round
        // that counts was really clicked within 700 ms.
        isInTime = std::chrono::steady_clock::now() - start < 700ms;
        type("secret\n");
        const bool isPrivate = windows.service->hearsNothing<ChatMessage>(1s);
        // A late round proves nothing: it passes whatever was heard, and the loop tries again.
        // Only a round in time must have kept the text out of the chat, and it ends the loop.
        CHECK((isPrivate || !isInTime));
    }
    // By now the chat has been on the screen for more than the second that was spent listening, so
    // the same click has to give it the keyboard.
    clickOnChat();
    press("Tab H i Return");
    CHECK(contains(windows.service->hear<ChatMessage>().message.value, "Hi"));
}

TEST_CASE("a minimised chat that has had the keyboard comes back without it") {
    Windows windows;
    windows.start();
    // Opened after the chat, unlike in the first test, so that the chat has had the keyboard
    // before it loses it to the editor.
    const Editor editor(Editor::Kind::Xterm, windows.client.machine().folder());
    type("my ");
    runOnHost("xdotool search --onlyvisible --class VeyradeskUi windowminimize %@");
    REQUIRE(windows.showsWindows(0));
    windows.service->say(chat("1", "Hello!"));
    REQUIRE(windows.showsWindows(1));
    std::this_thread::sleep_for(500ms);
    type("secret\n");
    CHECK(editor.text("my secret\n") == "my secret\n");
}

TEST_CASE("whoever is typing in a window of the client goes on there") {
    Windows windows;
    windows.start();
    auto& service = *windows.service;
    // The name that comes with the request must give way to what is typed: "an" and "n" make
    // "ann", not "somebodyann". The chat message and the file arrive between the two pieces.
    windows.ask(ProxyPasswordRequest{"proxy:3128", "somebody"});
    windows.read();
    type("an");
    service.say(chat("1", "Hello!"));
    service.say(offer("2"));
    std::this_thread::sleep_for(500ms);
    type("n");
    press("Tab");
    type("secret");
    press("Return");
    const auto credentials = service.hear<ProxyPasswordResponse>();
    CHECK(credentials.username == L"ann");
    CHECK(credentials.password == L"secret");
    CHECK(service.hearsNothing<ChatMessage>(0ms));

    // A question over the choice of a file.
    press("shift+Tab space");
    // The title must begin with "Open"; until then the keys below would go to the window before
    // it.
    REQUIRE(Installation::waitFor(
        [] { return outputOf("xdotool getactivewindow getwindowname 2> /dev/null").find("Open") == 0; }));
    service.say(FileBrowserPermissionRequest{});
    // The chat, the choice of a file and the question over it. The path and the Return must still
    // reach the choice.
    REQUIRE(windows.showsWindows(3));
    windows.read();
#ifndef __SANITIZE_ADDRESS__
    // Qt's list of matching names comes too late there, and takes the Return.
    const auto file = (windows.client.folder() / "params.json").string();
    type(file);
    press("Return");
    CHECK(service.hear<FileSendRequest>().path == file);
#endif
}

TEST_CASE("whoever answers with the mouse goes on where they were typing") {
    Windows windows;
    windows.start();
    auto& service = *windows.service;
    const auto find = [](const std::string& options) {
        // Without its line break the id can be put into the middle of another command.
        return outputOf("xdotool search --onlyvisible " + options + " 2> /dev/null | head -1 | tr -d '\\n'");
    };
    // Looked up while the chat is the only window of its class; later a question would match too.
    const auto chatWindow = find("--class VeyradeskUi");
    const Editor editor(Editor::Kind::Xterm, windows.client.machine().folder());
    const auto letter = find("--class xterm");
    const auto clickOn = [](const std::string& window, const std::string& place) {
        runOnHost("xdotool mousemove --window " + window + ' ' + place + " click 1");
        std::this_thread::sleep_for(500ms);
    };
    const auto ask = [&] {
        service.say(RemoteControlPermissionRequest{"Ann", {}});
        REQUIRE(windows.showsWindows(2));
        windows.read();
    };
    const auto answer = [&] {
        const auto question = find("--name 'is here to help'");
        std::istringstream size(outputOf("xwininfo -id " + question + " | awk '/Width|Height/ {print $NF}'"));
        int width = 0, height = 0;
        size >> width >> height;
        // The button is found from the lower right corner, as the size of the question may vary:
        // in one of 400 by 200, the click goes to 360, 176. That it hit a button shows in the
        // answer heard next.
        clickOn(question, std::to_string(width - 40) + ' ' + std::to_string(height - 24));
        service.hear<RemoteControlPermissionResponse>();
        std::this_thread::sleep_for(500ms);
    };

    // The editor was opened last, so the chat needs a click to get the keyboard first.
    clickOn(chatWindow, "200 400");
    type("who ");
    ask();
    answer();
    type("are you");
    press("Return");
    CHECK(service.hear<ChatMessage>().message.value == "who are you");

    runOnHost("xdotool windowactivate --sync " + letter);
    std::this_thread::sleep_for(500ms);
    type("my password ");
    ask();
    answer();
    type("is secret\n");
    CHECK(editor.text("my password is secret\n") == "my password is secret\n");
    CHECK(service.hearsNothing<ChatMessage>(0ms));
}

TEST_CASE("the sharing bar leaves the keyboard to whoever is typing") {
    // Without the chat, the one window that start() waits for is the sharing bar.
    Windows windows(false);
    const Editor editor(Editor::Kind::Xterm, windows.client.machine().folder());
    windows.start();
    std::this_thread::sleep_for(500ms);
    type("hello\n");
    CHECK(editor.text("hello\n") == "hello\n");
}

TEST_CASE("whoever answers by keyboard says it with Return") {
    Windows windows;
    windows.start();
    auto& service = *windows.service;
    windows.ask(FileBrowserPermissionRequest{});
    windows.read();
    // Two steps with Tab lead to the button that declines; Return alone presses it.
    press("Tab Tab Return");
    CHECK(service.hear<FileBrowserPermissionResponse>().decline);

    // Return does what the button says, also beside a technician's file.
    service.say(offer("1"));
    service.say(TechnicianAccess{true, true});
    windows.read();
    press("Tab Tab Return");
    CHECK(service.hear<ScreenShare>().state == ScreenShareState::CustomerPaused);
    // Who makes sure takes nothing back.
    press("Return");
    CHECK(service.hearsNothing<ScreenShare>(1s));
    press("Return");
    CHECK(service.hear<ScreenShare>().state == ScreenShareState::CustomerResumed);
    const auto chat = activeWindow();
    press("Tab Return");
    REQUIRE(Installation::waitFor([&] { return activeWindow() != chat; }));
    windows.read();
    // Return in the window that has just opened must not end the session. The last check covers
    // the whole test: no Return has accepted the technician's file.
    press("Return");
    CHECK(service.hearsNothing<CustomerCloseRequest>(300ms));
    CHECK(service.hearsNothing<FileTransferDownload>(0ms));
}
