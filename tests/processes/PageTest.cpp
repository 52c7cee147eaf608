#include <catch2/catch.hpp>
#include <cstdlib>

#include "support/Browser.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

TEST_CASE("On the page one ends the client's main process, and sees it come back") {
    constexpr auto main = "VeyradeskService.exe";
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    const StandIn service;
    service.tell("open 123456");
    REQUIRE(std::system(("curl -sk '" + service.url() + "/downloadApplet?pin=123456' > '" +
                         (client.folder() / "params.json").string() + "'")
                            .c_str()) == 0);
    REQUIRE(client.waitForExit(client.start(main, {"-regsvc"})) == 0u);
    const auto first = client.waitForProcess(main);

    const Browser browser;
    browser.open(service.pageUrl());
    const auto waitFor = [&](const std::string& lane, const std::string& text) {
        browser.waitFor("document.querySelector(\"[role=group][aria-label='" + lane +
                        "'] .age\").innerText.includes('" + text + "')");
    };
    waitFor("Link to the servers", " s");
    browser.click("[aria-label='Kill Service']");
    waitFor("Service", "back a");
    CHECK(client.waitForProcess(main, first) != first);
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

    // What can be typed where the service runs can be typed here too.
    browser.type("body", "/");
    browser.type("#commands input", "answer 99\n");
    browser.waitFor("document.querySelector('#commands pre').innerText.includes('a number from 200 to 599')");
}
