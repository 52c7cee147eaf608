// A technician looks at what a customer's computer is doing: the real client, a real browser, and tools of
// the system that say what is right.

#include <sys/prctl.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <catch2/catch.hpp>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <memory>
#include <sstream>
#include <thread>

#include "support/Browser.h"
#include "support/ForkedProcess.h"
#include "support/SupportSession.h"

namespace {

std::string outputOf(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::string text;
    std::array<char, 4096> buffer;
    while (const auto size = fread(buffer.data(), 1, buffer.size(), pipe.get()))
        text.append(buffer.data(), size);
    return text;
}

double numberFrom(const std::string& command) {
    const auto text = outputOf(command);
    INFO(command << " says: " << text);
    REQUIRE_FALSE(text.empty());
    return std::stod(text);
}

} // namespace

TEST_CASE("A technician sees how busy the customer's computer is, while the view is open") {
    // Two busy threads under a name that is no text, and would be a program on a careless page.
    const ForkedProcess busy([](const auto&) {
        prctl(PR_SET_NAME, "<img src=x>\n\xff");
        std::thread([] {
            for (volatile bool always = true; always;) continue;
        }).detach();
        for (volatile bool always = true; always;) continue;
        return 0;
    });
    const auto id = std::to_string(busy.id());
    const SupportSession session;
    const auto& client = session.client;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1");
    const auto logged = [&](const std::string& text) {
        return client.waitForLog("VeyradeskService.exe", text);
    };
    const Browser browser(1400, 1000);
    browser.open(session.backend.pageUrl());
    browser.click("[role=tab]", "Computer");
    REQUIRE(logged("start sending system info"));

    const auto row = "[...document.querySelectorAll('.processes tr[data-pid=\"" + id + "\"] td')]";
    browser.waitFor(row + "[2].innerText.length > 0 && parseFloat(" + row + "[2].innerText) > 0");
    CHECK(browser.waitFor(row + "[0].textContent") == R"("<img src=x>\n")");
    CHECK(browser.waitFor("document.querySelectorAll('.processes img').length === 0") == "true");

    const auto near = [&](const std::string& shown, const std::string& judge, double tolerance) {
        // Both look at the same seconds, and never quite at the same moment.
        bool isNear = false;
        std::ostringstream seen;
        for (int attempt = 0; attempt < 5 && !isNear; ++attempt) {
            const auto right = numberFrom(judge);
            const auto value = std::stod(browser.waitFor(shown));
            seen << value << " for " << right << "; ";
            isNear = std::abs(value - right) <= tolerance * right;
        }
        INFO(judge << ": " << seen.str());
        CHECK(isNear);
    };
    near("parseFloat(" + row + "[2].innerText)",
         "LC_ALL=C top -b -d 1 -n 2 -p " + id + " | awk '$1 == " + id + " {load = $9} END {print load}'",
         0.15);
    near("parseFloat(document.querySelector('#processor-now').innerText)",
         "LC_ALL=C top -b -d 1 -n 2 | tr , ' ' | awk '/^%Cpu/ {for (i = 2; i < NF; ++i) {if ($(i + 1) == "
         "\"id\") "
         "idle = $i; if ($(i + 1) == \"wa\") disk = $i}} END {print 100 - idle - disk}'",
         0.2);
    near("+document.querySelector('.information').dataset.memory.split(' ')[0]",
         "free -b | awk '/^Mem/ {print $2}'", 0);
    near("+document.querySelector('.information').dataset.memory.split(' ')[1]",
         "free -b | awk '/^Mem/ {print $7}'", 0.05);
    browser.waitFor("document.querySelector('.facts').innerText.includes('" +
                    outputOf("lscpu | sed -n 's/^Model name: *//p' | tr -d '\\n'") + "')");
    if (const char* picture = std::getenv("PICTURE")) browser.takePicture(picture);

    // It goes on by itself after a hold, and a new process is asked again.
    const auto goesOn = [&] {
        browser.waitFor("document.querySelector('#processor-now').textContent = 'old'");
        CHECK_NOTHROW(browser.waitFor("document.querySelector('#processor-now').textContent !== 'old'"));
    };
    session.technician("hold 1");
    session.technician("resume 1");
    goesOn();
    const auto first = client.waitForProcess("VeyradeskService.exe");
    kill(static_cast<pid_t>(first), SIGKILL);
    client.waitForProcess("VeyradeskService.exe", first);
    goesOn();
    CHECK(browser.log() == "");

    // Closed during a hold, when clients don't listen.
    session.technician("hold 1");
    browser.click("[role=tab]", "Chat");
    session.technician("resume 1");
    CHECK(logged("stop sending system info"));
}
