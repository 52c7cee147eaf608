#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "platform/state/Settings.h"
#include "support/Browser.h"
#include "support/Built.h"
#include "support/Customer.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

namespace {

constexpr auto mainProcess = "VeyradeskService.exe";

// A customer with a screen who waits for help.
struct Scene {
    Scene() {
        trustAuthority();
        service.tell("open 123456");
        service.download("/downloadApplet?pin=123456", client.folder() / "params.json");
        REQUIRE(client.waitForExit(client.start(mainProcess, {"-regsvc"})) == 0u);
        REQUIRE(customer::sees("connection there"));
    }

    const Installation client;
    const MachineScreen screen;
    const StandIn service;
};

} // namespace

TEST_CASE("On the page one ends the client's main process, and sees it come back") {
    const Scene scene;
    const auto& [client, screen, service] = scene;
    const auto first = client.waitForProcess(mainProcess);

    const Browser browser;
    browser.open(service.pageUrl());
    const auto waitFor = [&](const std::string& lane, const std::string& text) {
        browser.waitFor("document.querySelector(\"[role=group][aria-label='" + lane +
                        "'] .age\").innerText.includes('" + text + "')");
    };
    waitFor("Link to the servers", " s");
    browser.click("[aria-label='Kill Service']");
    waitFor("Service", "back a");
    CHECK(client.waitForProcess(mainProcess, first) != first);
    waitFor("Link to the servers", "back a");

    browser.click("[aria-label='Freeze Ui']");
    waitFor("Ui", "frozen");
    browser.click("[aria-label='Freeze Ui']", "Thaw");
    browser.click("button", "Silence");
    waitFor("Link to the servers", "silent");
    service.tell("back");
    browser.click("button", "Lock");
    browser.click("button", "Unlock");
    CHECK(browser.log() == "");

    // Who has no mouse stays where they are in a list while it changes.
    browser.waitFor("!document.querySelector('.customer').focus()");
    service.tell("open");
    service.tell("pick-up 1 Anna");
    browser.waitFor("document.querySelector('.customer:focus').innerText.includes('With Anna')");

    // What can be typed where the service runs can be typed here too.
    browser.type("body", "/");
    browser.type("#commands input", "answer 99\n");
    browser.waitFor("document.querySelector('#commands pre').innerText.includes('a number from 200 to 599')");
}

// The picture of the README, of the ./run that is at work in this checkout and has just begun:
//     PAGE=http://127.0.0.1:8443/ build/tests/PageTest "[.picture]"
TEST_CASE("Takes a picture of a technician at work", "[.picture]") {
    const std::string page = std::getenv("PAGE");
    const auto technician = [&](const std::string& command) {
        REQUIRE(std::system(("curl -sf --data '" + command + "' " + page + "control/ > /dev/null").c_str()) ==
                0);
    };
    setenv("MACHINE_DIR", built("demo/machine").c_str(), 1);
    const auto customerPresses = [&](const std::string& keys) {
        std::this_thread::sleep_for(std::chrono::seconds(2));
        REQUIRE(std::system(("DISPLAY=" + platform::setting("display") +
                             " XAUTHORITY=" + platform::setting("display-authority") + " xdotool " + keys)
                                .c_str()) == 0);
    };
    const Browser browser(1500, 1100);
    browser.open(page);
    technician("ask 1 Alex");
    customerPresses("key Tab Return");
    technician("pick-up 1 Alex");
    technician("chat 1 Hello! How can I help you?");
    customerPresses("type --delay 20 'My printer is asleep.'");
    customerPresses("key Return");
    browser.waitFor(
        "document.body.innerText.includes('asleep') && document.querySelector('video').videoWidth");
    std::this_thread::sleep_for(std::chrono::seconds(15));
    browser.click("[aria-label='Kill Service']");
    browser.waitFor("document.querySelector('[aria-label=Service] .age').innerText.includes('back a')");
    std::this_thread::sleep_for(std::chrono::seconds(8));
    browser.takePicture("docs/technician.png");
}
