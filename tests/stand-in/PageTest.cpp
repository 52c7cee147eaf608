#include <catch2/catch.hpp>

#include "support/Browser.h"
#include "support/StandIn.h"

TEST_CASE("A technician sees what happens on the page, and can make it happen") {
    const StandIn service;
    const Browser browser;
    browser.open(service.pageUrl());
    browser.click("button", "Fall silent");
    browser.waitFor("document.body.innerText.includes('The servers are silent')");
    service.tell("back");
    browser.waitFor("document.body.innerText.includes('The servers are well')");

    CHECK(browser.log() == "");

    // What can be typed where the service runs can be typed here too.
    browser.type("body", "/");
    browser.type("#commands input", "answer 99\n");
    browser.waitFor("document.querySelector('#commands pre').innerText.includes('a number from 200 to 599')");
}
