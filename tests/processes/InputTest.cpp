// A technician whose mouse and keyboard work on the customer's desktop: real processes, two real X servers, a
// real browser. The technician acts with xdotool, and what a customer's program has received tells what
// arrived.

#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <sstream>
#include <thread>

#include "support/Customer.h"
#include "support/CustomerHand.h"
#include "support/Editor.h"
#include "support/InputWitness.h"
#include "support/ScreenSession.h"
#include "support/TechnicianAtWork.h"

TEST_CASE("The technician works in the customer's programs") {
    const ScreenSession session("1280x800");
    const TechnicianAtWork technician(session.backend);
    const auto folder = session.client.machine().folder();
    const auto& screen = technician.screen;
    {
        const Editor shell(Editor::Kind::Xterm, folder);
        screen.act("mousemove " + technician.at(300, 250) + " click 1");
        CHECK(isPointerAt(300, 250));
        screen.act("type --delay 20 'echo \"$HOME\" | grep -c {x} > ~/a_b.c # 100% #!?'");
        screen.act("key Left Left BackSpace End Home Delete Return");
        const std::string line = "cho \"$HOME\" | grep -c {x} > ~/a_b.c # 100% !?\n";
        CHECK(shell.text(line) == line);
    }
    const Editor editor(Editor::Kind::FeatherPad, folder);
    const auto typed = [&](const std::string& keys, const std::string& text) {
        screen.act(keys + " key ctrl+s");
        CHECK(editor.text(text) == text);
    };
    // Right of the text: a window manager that is busy passes a click on after the next keys.
    screen.act("mousemove " + technician.at(800, 600) + " click 1 type --delay 20 'one two three'");
    typed("key Return Up Home ctrl+Right shift+End ctrl+x Down ctrl+v", "one \ntwo three\n");
    // As often as the technician's keyboard repeats, and no longer.
    runOnHost("DISPLAY=" + screen.display() + " xset r on");
    screen.act("keydown x sleep 1.2 keyup x key ctrl+s");
    const auto count = [&] {
        const auto text = editor.text();
        return std::count(text.begin(), text.end(), 'x');
    };
    CHECK(Installation::waitFor([&] { return count() > 5; }));
    CHECK(count() < 40);
    screen.act("mousemove " + technician.at(20, 80) + " click --repeat 2 1");
    CHECK(technician.page.browser().log() == "");
}

TEST_CASE("The mouse moves, clicks, drags and scrolls where the technician points, on every monitor") {
    const ScreenSession session("1280x800");
    const TechnicianAtWork technician(session.backend);
    const auto& screen = technician.screen;
    const auto folder = session.client.machine().folder();
    const Editor editor(Editor::Kind::FeatherPad, folder);
    runOnHost("xdotool getactivewindow windowsize --sync 700 500 windowmove --sync 100 100");
    const auto place = [] {
        int x = 0, y = 0;
        const auto text = outputOf("xdotool getactivewindow getwindowgeometry");
        std::sscanf(text.c_str(), "%*[^:]: %d,%d", &x, &y);
        // It counts the frame twice.
        return std::pair(x - 1, y - 22);
    };
    const auto dragTo = [&](int x, int y) {
        screen.act("mousedown 1 mousemove_relative 9 9 sleep 0.1 mousemove " + technician.at(x, y) +
                   " sleep 0.1 mouseup 1");
    };
    // On a busy computer, a window or a program may notice a gesture when it is over, and do nothing. People
    // make it again then.
    const auto achieves = [](const std::function<void()>& gesture, const std::function<bool()>& isDone) {
        for (int attempt = 0; attempt < 10; ++attempt) {
            gesture();
            if (Installation::waitFor(isDone, std::chrono::seconds(2))) return true;
        }
        return false;
    };
    const auto isSelected = [](const std::string& text) {
        return [text] { return outputOf("timeout 5 xclip -o 2> /dev/null || true") == text; };
    };

    const auto [left, top] = place();
    CHECK(achieves(
        [&, left = left, top = top] {
            screen.act("mousemove " + technician.at(left + 300, top - 10));
            dragTo(left + 400, top + 50);
        },
        [&, left = left, top = top] {
            const auto [x, y] = place();
            return std::abs(x - left - 100) <= 2 && std::abs(y - top - 60) <= 2;
        }));

    // The first line of text lies there in the window.
    const auto [textX, textY] = place();
    screen.act("mousemove " + technician.at(textX + 400, textY + 104) + " click 1");
    screen.act("type --delay 20 'kept gone'");
    // Sooner, it could be a triple click.
    const std::string pause = "sleep 0.6 mousemove ";
    CHECK(
        achieves([&] { screen.act(pause + technician.at(textX + 55, textY + 104) + " click --repeat 2 1"); },
                 isSelected("gone")));
    screen.act("key BackSpace ctrl+s");
    CHECK(editor.text("kept \n") == "kept \n");
    CHECK(achieves(
        [&] {
            screen.act(pause + technician.at(textX + 400, textY + 104));
            dragTo(textX - 20, textY + 104);
        },
        isSelected("kept ")));
    screen.act("key x ctrl+s");
    CHECK(editor.text("x\n") == "x\n");

    InputWitness witness(folder);
    screen.act("click 4 click 5 click 5");
    CHECK(witness.next("+b4 -b4 +b5 -b5 +b5 -b5 ") == "+b4 -b4 +b5 -b5 +b5 -b5 ");

    runOnHost("xrandr --setmonitor left 880/100x800/100+0+0 screen");
    runOnHost("xrandr --setmonitor '*right' 400/100x600/100+880+0 none");
    const auto& browser = technician.page.browser();
    const auto pointsAt = [&](const char* monitor, const char* size, int x, int y, int pictureX,
                              int pictureY) {
        INFO(monitor);
        technician.page.choose(monitor);
        browser.waitFor("document.querySelector('#screen video').videoWidth === " + std::string(size));
        screen.act("mousemove " + technician.at(pictureX, pictureY));
        CHECK(isPointerAt(x, y));
    };
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    pointsAt("right", "400", 980, 500, 100, 500);
    pointsAt("left", "880", 870, 790, 870, 790);
    pointsAt("All", "1280", 900, 300, 900, 300);

    // Nonsense does no harm, and costs few words.
    const auto process = session.client.waitForProcess("VeyradeskService.exe");
    const auto logSize = session.client.log("VeyradeskService.exe").size();
    browser.waitFor(R"((import('/page/screen.js').then(({media}) => {
        const mouse = (action, x, wheelDelta) => media.say('MouseEvent', {action, position: {x, y: 0}, wheelDelta});
        const key = (action, key, character) => media.say('KeyboardEvent', {action, key, character, modifier: -1});
        for (const x of [NaN, Infinity, -3e38, 1.5]) mouse(1, x);
        for (const action of [-128, 3, 11, 127]) mouse(action, 0);
        mouse(10, 0, -(2 ** 31));
        for (const keyCode of [-32768, -1, 0, 111, 153, 32767]) media.say('TransportKeyEvent', {keyCode});
        for (const character of [-(2 ** 31), -1, 0xD800, 0x110000]) for (const action of [5, 4, -1, 1]) key(action, 2 ** 31 - 1, character);
        media.say('CharacterEvent', {text: '\xFF'.repeat(50_000)});
        for (const text of ['', '!', btoa('\xFF'.repeat(1000)), 'A'.repeat(200_000)]) media.channel.send(text);
        for (let i = 0; i < 10_000; ++i) mouse(0, i % 100 / 100);
        window.isSaid = true;
    }), true))");
    browser.waitFor("window.isSaid");
    screen.act("mousemove " + technician.at(700, 600));
    CHECK(isPointerAt(700, 600));
    CHECK(session.client.waitForProcess("VeyradeskService.exe") == process);
    CHECK(session.client.log("VeyradeskService.exe").size() < logSize + 5000);
    CHECK(browser.log() == "");
}

TEST_CASE(
    "Each key of the technician's arrives as the same key, each character as it is, and a paste as a paste") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const TechnicianAtWork technician(session.backend);
    const auto& screen = technician.screen;
    const auto& browser = technician.page.browser();
    const auto folder = session.client.machine().folder();
    InputWitness witness(folder);
    screen.act("mousemove " + technician.at(1200, 700) + " click 1");
    CHECK(Installation::waitFor([&] { return witness.next({}).find("-b1") != std::string::npos; }));

    // All that a browser has a name for, in the order of the X server's numbers, which begins anew in each
    // row.
    const std::pair<int, const char*> keys[] = {
        {9, "Escape Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus Equal"},
        {22, "Backspace Tab KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft BracketRight"},
        {36, "Enter ControlLeft KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Backquote"},
        {50, "ShiftLeft Backslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash ShiftRight"},
        {63, "NumpadMultiply AltLeft Space CapsLock F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 NumLock ScrollLock"},
        {79, "Numpad7 Numpad8 Numpad9 NumpadSubtract Numpad4 Numpad5 Numpad6 NumpadAdd"},
        {87, "Numpad1 Numpad2 Numpad3 Numpad0 NumpadDecimal"},
        {94, "IntlBackslash F11 F12 IntlRo"},
        {100, "Convert KanaMode NonConvert"},
        {104, "NumpadEnter ControlRight NumpadDivide PrintScreen"},
        {110, "Home ArrowUp PageUp ArrowLeft ArrowRight End ArrowDown PageDown Insert Delete"},
        {121, "AudioVolumeMute AudioVolumeDown AudioVolumeUp"},
        {127, "Pause"},
        {132, "IntlYen MetaLeft MetaRight ContextMenu"},
        {148, "LaunchApp2"},
        {163, "LaunchMail BrowserFavorites"},
        {171, "MediaTrackNext MediaPlayPause MediaTrackPrevious MediaStop"},
        {180, "BrowserHome"},
        {191, "F13 F14 F15 F16 F17 F18 F19"},
        {225, "BrowserSearch"},
        {21, "NumpadEqual"},
        {64, "AltRight"},
        // They go off again.
        {66, "CapsLock"},
        {77, "NumLock ScrollLock"},
    };
    std::string names, expected;
    for (auto [code, row] : keys) {
        std::istringstream rest(row);
        for (std::string name; rest >> name; ++code) {
            names += "'" + name + "', ";
            expected += '+' + std::to_string(code) + " -" + std::to_string(code) + ' ';
        }
    }
    browser.waitFor("[" + names + R"(].forEach(code => ['keydown', 'keyup'].forEach(type =>
        document.querySelector('.keys').dispatchEvent(new KeyboardEvent(type, {code, key: 'Unidentified'})))) || true)");
    CHECK(witness.next(expected) == expected);

    const Editor editor(Editor::Kind::FeatherPad, folder);
    screen.act("mousemove " + technician.at(600, 300) + " click 1");
    // Characters of the technician's layout, and what an input method has written.
    runOnHost("DISPLAY=" + screen.display() + " setxkbmap de");
    screen.act("type --delay 30 'zß€@ '");
    browser.waitFor(R"((() => {
        const field = document.querySelector('.keys');
        field.value = '漢字 😀 ';
        field.dispatchEvent(new CompositionEvent('compositionend', {data: field.value}));
        return true;
    })())");
    // It takes the key that is pressed with Shift, and writes another character.
    browser.waitFor(R"((() => {
        const field = document.querySelector('.keys');
        const say = (type, code, key, shiftKey) => field.dispatchEvent(new KeyboardEvent(type, {code, key, shiftKey}));
        for (const [key, character] of [['Shift', '？'], ['Control', '！']]) {
            say('keydown', key + 'Left', key, key === 'Shift');
            say('keydown', 'Slash', 'Process', key === 'Shift');
            field.value = character;
            field.dispatchEvent(new InputEvent('input', {data: character}));
            say('keyup', 'Slash', 'Process', key === 'Shift');
            say('keyup', key + 'Left', key, false);
        }
        return true;
    })())");
    const std::string written = "zß€@ 漢字 😀 ？！\n";
    screen.act("sleep 0.5 key ctrl+s");
    CHECK(editor.text(written) == written);

    // From the technician's clipboard by the customer's into the program in front. What is typed afterwards
    // comes afterwards, also when the servers are slow.
    browser.waitFor(R"((() => {
        const quick = fetch;
        window.fetch = async (...request) => {
            await new Promise(resolve => setTimeout(resolve, 700));
            return quick(...request);
        };
        return true;
    })())");
    runOnHost("printf 'pasted ä\n' | DISPLAY=" + screen.display() + " xclip -selection clipboard");
    screen.act("key ctrl+v type --delay 5 'and '");
    const auto clipboard = [] {
        return outputOf("xclip -selection clipboard -o -t UTF8_STRING 2> /dev/null");
    };
    CHECK(Installation::waitFor([&] { return clipboard() == "pasted ä\n"; }, std::chrono::seconds(5)));
    std::string text = written + "pasted ä\nand \n";
    screen.act("sleep 2 key ctrl+s");
    CHECK(editor.text(text) == text);
    // What the customer's program has copied stays there.
    screen.act("key ctrl+Home shift+Right ctrl+c ctrl+v ctrl+v sleep 0.2 key ctrl+s");
    text = 'z' + text;
    CHECK(editor.text(text) == text);
    // Until the technician copies something here.
    browser.type("#chat textarea", "here");
    screen.act("key ctrl+a ctrl+c mousemove " + technician.at(600, 300) +
               " click 1 key ctrl+End ctrl+v sleep 2 key ctrl+s");
    text += "here\n";
    CHECK(editor.text(text) == text);
    // Or gives the customer a text.
    browser.click("#side [role=tab]", "Clipboard");
    browser.type("#clipboard textarea", "given ");
    browser.click("#clipboard button", "Put it");
    browser.waitFor("!document.querySelector('#clipboard textarea').value");
    screen.act("mousemove " + technician.at(600, 300) + " click 1 key ctrl+Home ctrl+v sleep 0.5 key ctrl+s");
    text = "given " + text;
    CHECK(editor.text(text) == text);

    // In full screen also those that the browser or the technician's desktop would take.
    screen.act("mousemove " + technician.button("Full screen") + " click 1");
    browser.waitFor("document.fullscreenElement && innerHeight > 900");
    witness.next("");
    const std::string shortcuts = "+9 -9 +37 +28 -37 -28 +37 +25 -37 -25 +64 +23 -64 -23 ";
    screen.act("sleep 0.5 key Escape key ctrl+t key ctrl+w key alt+Tab");
    CHECK(witness.next(shortcuts) == shortcuts);
    browser.waitFor("document.exitFullscreen().then(() => {}) && true");

    // By the tools program, or by the service when that is missing.
    const auto isRaisedBy = [&](const std::string& program) {
        return Installation::waitFor([&] {
            browser.click("#screen button", "Ctrl+Alt+Del");
            const auto journal = session.client.play("journal");
            const auto line = journal.rfind("Ctrl+Alt+Del");
            return line != std::string::npos && journal.rfind(program, line) != std::string::npos;
        });
    };
    CHECK(isRaisedBy("VeyradeskTools32.exe"));
    std::filesystem::remove(session.client.folder() / "VeyradeskTools32.exe");
    CHECK(isRaisedBy("VeyradeskProcessChecker.exe"));
    CHECK(browser.log() == "");
}

TEST_CASE("Whatever ends the control, no key and no button stays pressed") {
    const ScreenSession session("1280x800");
    const TechnicianAtWork technician(session.backend);
    const auto& [backend, client] = std::tie(session.backend, session.client);
    const auto& screen = technician.screen;
    const auto& page = technician.page;
    const auto held = [] {
        return outputOf(
            "for kind in keyboard pointer; do xinput query-state \"Virtual core XTEST $kind\"; done"
            " | sed -n 's/=down//p' | tr -d '\\n\\t '");
    };
    const std::string all = "key[22]key[50]button[1]";
    const auto isHeld = [&](const std::string& keys, int seconds) {
        return Installation::waitFor([&] { return held() == keys; }, std::chrono::seconds(seconds));
    };
    const auto killProgram = [&](const char* program) {
        kill(static_cast<pid_t>(client.waitForProcess(program)), SIGKILL);
    };

    const std::pair<const char*, std::function<void()>> ends[] = {
        {"another window", [&] { page.browser().click("#chat textarea"); }},
        {"a pause", [&] { customer::play("pause"); }},
        {"a question about files",
         [&] {
             backend.tell(
                 R"(say 1 FileBrowserCommandPayload {"command_type":"RequestPermission","command":{}})");
         }},
        {"a hold", [&] { backend.tell("hold 1"); }},
        {"a change of the screen", [&] { runOnHost("xrandr --setmonitor one 1280/100x700/100+0+0 screen"); }},
        {"a locked computer", [&] { client.play("lock"); }},
        {"a dead line", [&] { killProgram("ZizovIzovevIdi.exe"); }},
        {"a lost session", [&] { backend.tell("cut"); }},
        {"a dead main process", [&] { killProgram("VeyradeskService.exe"); }},
        {"a closed page", [&] { page.browser().open("about:blank"); }},
    };
    for (const auto& [name, end] : ends) {
        INFO(name);
        // Each time the technician's hands come back by themselves.
        CHECK(Installation::waitFor([&] {
            screen.act("mousemove " + technician.at(600, 400) +
                       " keydown shift keydown BackSpace mousedown 1");
            if (isHeld(all, 2)) return true;
            screen.act("mouseup 1 keyup BackSpace keyup shift");
            return false;
        }));
        end();
        CHECK(isHeld("", 30));
        screen.act("mouseup 1 keyup BackSpace keyup shift");
        if (std::string(name) == "a pause") customer::play("resume");
        if (std::string(name) == "a question about files") customer::play("allow");
        if (std::string(name) == "a hold") backend.tell("resume 1");
        if (std::string(name) == "a locked computer") client.play("unlock");
    }
}

TEST_CASE("The customer's own hand wins, the page says so, and nobody writes down what was typed") {
    const ScreenSession session("1280x800");
    const TechnicianAtWork technician(session.backend);
    const auto& [backend, client] = std::tie(session.backend, session.client);
    const auto& screen = technician.screen;
    const auto& browser = technician.page.browser();
    const auto folder = client.machine().folder();
    backend.tell("chat 1 /diag set_log_level 0");
    backend.tell("chat 1 /diag set_jingle_log_level 1");
    const std::string password = "Zq7-kraken";
    const auto typePassword = [&] {
        screen.act("type --delay 20 " + password);
        browser.waitFor(
            "import('/page/screen.js').then(({media}) => media.say('CharacterEvent', {text: '\U0001F511'})), "
            "true");
    };
    {
        const Editor terminal(Editor::Kind::Xterm, folder);
        screen.act("mousemove " + technician.at(300, 250) + " click 1");
        typePassword();
        screen.act("sleep 0.3 key Return");
        CHECK(terminal.text(password + "\U0001F511\n") == password + "\U0001F511\n");
    }
    client.play("lock");
    typePassword();
    browser.click("#screen button", "Ctrl+Alt+Del");
    CHECK(client.waitForLog("VeyradeskService.exe", "Got CtrlAltDel request while not in service mode!"));
    client.play("unlock");
    // Neither the text nor the numbers of its characters, wherever the machine writes.
    std::filesystem::remove(folder / "typed");
    CHECK(client.waitForLog("VeyradeskService.exe", "][ Trace"));
    CHECK(outputOf("grep -rlE 'kraken|\\b128273\\b' --exclude='*.exe' --exclude='*.so' --exclude='*.dll' " +
                   folder.string()) == "");
    for (const auto& sent : backend.batches()) CHECK(sent.find("kraken") == std::string::npos);
    CHECK(backend.output().find("kraken") == std::string::npos);

    const std::string notice = "The customer is using the mouse";
    const auto shows = "document.body.innerText.includes('" + notice + "')";
    browser.waitFor("document.querySelector('#screen .reason').hidden && !" + shows);
    // It may be gone again by the time that somebody asks.
    browser.waitFor("(new MutationObserver(() => window.wasTold ||= " + shows +
                    ").observe(document.body, {subtree: true, childList: true}), true)");
    const CustomerHand customer;
    const auto isCustomers = [&] {
        screen.act("mousemove_relative 3 3 sleep 0.1");
        return outputOf("xdotool getmouselocation").rfind("x:0 y:0 ", 0) == 0;
    };
    CHECK(Installation::waitFor([&] {
        customer.moveMouse(-2000, -2000);
        return isCustomers() && browser.waitFor("String(!!window.wasTold)") == "\"true\"";
    }));
    CHECK(Installation::waitFor([&] { return !isCustomers(); }, std::chrono::seconds(20)));
    browser.waitFor('!' + shows);

    // Without the module that watches the customer's hand, the technician can still work.
    const auto module = client.folder() / "QDMInputHook32.dll";
    std::filesystem::remove(module);
    const auto process = client.waitForProcess("VeyradeskService.exe");
    kill(static_cast<pid_t>(process), SIGKILL);
    client.waitForProcess("VeyradeskService.exe", process);
    CHECK(Installation::waitFor([&] {
        customer.moveMouse(1, 1);
        screen.act("mousemove " + technician.at(600, 400));
        return isPointerAt(600, 400);
    }));
    CHECK(client.waitForLog("VeyradeskService.exe", "failed to load Hook DLL: QDMInputHook32.dll"));
}

TEST_CASE("Keys lead into the customer's screen and out again, and whoever waits is seen beside any panel") {
    const ScreenSession session("1280x800");
    {
        const Browser browser;
        browser.open(session.backend.pageUrl());
        browser.waitFor("document.querySelector('#bar .waiting').innerText.includes('waits for help')");
        session.backend.tell("pick-up 1 Alex");
        browser.waitFor("document.querySelector('#bar .waiting').hidden");
    }
    const TechnicianAtWork technician(session.backend);
    const auto& browser = technician.page.browser();
    const auto leadsTo = [&](const std::string& keys, const std::string& element) {
        INFO(keys);
        technician.screen.act(keys);
        CHECK_NOTHROW(browser.waitFor("document.activeElement.matches('" + element + "')"));
    };
    leadsTo("mousemove " + technician.at(640, 700) + " click 1", ".keys");
    // It is the customer's.
    leadsTo("key Tab", ".keys");
    leadsTo("key ctrl+alt+Home", "#screen video");
    leadsTo("key Tab", ":not(#screen *)");
    leadsTo("key shift+Tab", "#screen video");
    leadsTo("key Return", ".keys");

    const auto height = [&] {
        return std::stod(
            browser.waitFor("document.querySelector('#screen video').getBoundingClientRect().height"));
    };
    const auto before = height();
    for (const auto* const panel : {"Customers", "Chat and more", "Machine"})
        browser.click("#bar button", panel);
    CHECK(height() > 1.4 * before);
}
