// A technician in a real browser helps a customer with the real client.

#include <algorithm>
#include <catch2/catch.hpp>
#include <chrono>
#include <thread>

#include "support/Browser.h"
#include "support/Customer.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

TEST_CASE("A technician helps a customer from the page") {
    const StandIn service;
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    const Browser browser;
    const auto shows = [&](const std::string& text) {
        INFO(text);
        CHECK_NOTHROW(browser.waitFor("document.body.innerText.includes('" + text + "')"));
    };
    const auto press = [&](const std::string& key) { browser.type("body", key); };

    browser.open(service.pageUrl());
    browser.click("button", "New");
    auto pin = browser.text(".invitation output");
    pin.erase(std::remove(pin.begin(), pin.end(), ' '), pin.end());
    service.download("/downloadApplet?pin=" + pin, client.folder() / "params.json");
    REQUIRE(client.waitForExit(client.start("VeyradeskService.exe")) == 0u);
    shows("Waits for help");

    press("r");
    REQUIRE(customer::sees("question RemoteControl Alex"));
    shows("is being asked for remote control");
    customer::play("allow");
    shows("The customer allows remote control");
    press("p");
    shows("With you");
    CHECK(customer::sees("system RemoteControlConnected Alex"));

    // A key leads to the chat, but not the beginning of what is meant for the customer's screen.
    const std::string isInChat = "document.activeElement.matches('#chat textarea')";
    press("cx");
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    CHECK(browser.waitFor("String(" + isInChat + ")") == "\"false\"");
    press("c");
    CHECK_NOTHROW(browser.waitFor(isInChat));
    browser.type("#chat textarea", "How can I help?\n");
    CHECK(customer::sees("chat Alex: How can I help?"));
    customer::play("say 'My printer is asleep.'");
    shows("My printer is asleep.");
    browser.type("#chat textarea", "/diag get_applet_version\n");
    shows("applet_version == 5.11.0.2250");

    browser.click("[role=tab]", "Clipboard");
    // Lines that come meanwhile are announced, and are there to be seen.
    for (int i = 0; i < 20; ++i) customer::play("say 'Line " + std::to_string(i) + "'");
    browser.waitFor("document.title === '(20) Technician'");
    browser.click("[role=tab]", "Chat");
    browser.waitFor(
        "document.title === 'Technician' && [...document.querySelectorAll('#chat li')].at(-1)"
        ".getBoundingClientRect().bottom <= document.querySelector('#chat "
        "textarea').getBoundingClientRect().top");
    browser.click("[role=tab]", "Clipboard");
    // Who gives a text shares the clipboards, and does not take it back with a double click.
    browser.type("#clipboard textarea", "sudo lpadmin");
    for (int i = 0; i < 2; ++i) browser.click("#clipboard button", "Put it");
    CHECK(customer::sees("clipboard sudo lpadmin"));
    customer::play("copy 'Error 0x61011bed'");
    browser.waitFor("document.querySelector('#clipboard pre').innerText == 'Error 0x61011bed'");
    CHECK(customer::play("look").find("clipboard \n") == std::string::npos);

    customer::play("pause");
    shows("has paused sharing the screen");
    // What the computer refuses is said, and not lost.
    browser.type("#clipboard textarea", "lpstat");
    browser.click("#clipboard button", "Put it");
    shows("this can\\'t be done");
    CHECK(browser.waitFor("document.querySelector('#clipboard textarea').value") == "\"lpstat\"");
    customer::play("resume");
    browser.click("button", "Hold");
    shows("On hold");
    press("p");
    shows("With you");
    press("w");
    browser.type("dialog input", "example.org/drivers\n");
    CHECK(customer::sees("website https://example.org/drivers"));
    press("o");
    CHECK(customer::sees("system SessionRecording"));
    press("t");
    browser.type("dialog input", "Robin\n");
    CHECK(customer::sees("system SessionTransferred Robin"));
    shows("With Robin");
    press("p");
    shows("With you");

    // Who writes beside the chat presses none of the buttons.
    press("there you are\n");
    customer::play("say 'It prints.'");
    shows("It prints.");
    CHECK(browser.text("#session-panel-title").find("With you") != std::string::npos);

    // What is half written waits for its customer.
    browser.type("#chat textarea", "Good");
    browser.click("button", "New");
    CHECK_NOTHROW(browser.waitFor("document.querySelector('#chat textarea').value == ''"));
    // The second click of a double one does nothing to what it meets.
    CHECK(browser.waitFor("!document.querySelector('h1').dispatchEvent("
                          "new MouseEvent('mousedown', {detail: 2, bubbles: true, cancelable: true}))") ==
          "true");
    browser.click(".customer", "With you");
    CHECK_NOTHROW(browser.waitFor("document.querySelector('#chat textarea').value == 'Good'"));

    browser.click("[role=tab]", "Files");
    browser.waitFor(R"((() => {
        const files = new DataTransfer(), chooser = document.querySelector('#files input');
        files.items.add(new File(['.'], 'manual.txt'));
        chooser.files = files.files;
        return chooser.dispatchEvent(new Event('change'));
    })())");
    shows("Waits for the customer");

    press("e");
    browser.click("dialog button", "End");
    // Nothing is offered any more that would only fail.
    shows("Did not arrive before the end");
    browser.waitFor("![...document.querySelectorAll('#files button')].some(each => each.checkVisibility())");
    browser.click("[role=tab]", "Chat");
    shows("The session is over.");
    shows("Over since ");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
    CHECK(browser.log() == "");
}
