// A technician whose mouse and keyboard work on the customer's desktop: real processes, two real X servers, a
// real browser. The technician acts with xdotool, and what a customer's program has received tells what
// arrived.

#include <catch2/catch.hpp>
#include <fstream>
#include <iterator>
#include <memory>
#include <sstream>

#include "support/Customer.h"
#include "support/ScreenSession.h"
#include "support/TechnicianScreen.h"

namespace {

// Somebody at the page, with a picture of the customer's screen in front of them.
class Technician {
public:
    explicit Technician(const ScreenSession& session) : page(session.backend, screen.display()) {
        page.browser().waitFor("document.querySelector('#screen video').videoWidth");
        // Where the page is on the technician's screen, only an event tells.
        page.browser().waitFor(
            "(addEventListener('mousemove', event => window.seen = event, {capture: true}), true)");
        do {
            screen.act("mousemove 800 500 mousemove_relative 1 1");
        } while (page.browser().waitFor("String(!!window.seen)") != "\"true\"");
    }

    // A pixel of the customer's screen, as xdotool names it here.
    std::string at(int x, int y) const {
        std::istringstream place(page.browser().waitFor(R"((() => {
            const video = document.querySelector('#screen video'), box = video.getBoundingClientRect();
            const scale = Math.min(box.width / video.videoWidth, box.height / video.videoHeight);
            const x = (box.width - video.videoWidth * scale) / 2 + box.left + ()" +
                                                        std::to_string(x) + R"( + 0.5) * scale;
            const y = (box.height - video.videoHeight * scale) / 2 + box.top + ()" +
                                                        std::to_string(y) + R"( + 0.5) * scale;
            return [seen.screenX - seen.clientX + x, seen.screenY - seen.clientY + y].map(Math.floor).join(' ');
        })())"));
        std::string text;
        std::getline(std::getline(place, text, '"'), text, '"');
        return text;
    }

    const TechnicianScreen screen;
    const ScreenPage page;
};

// A terminal on the customer's screen, in which a program writes down what is typed.
class Typist {
public:
    Typist(const ScreenSession& session, const std::string& place)
        : _file(session.client.machine().folder() / "typed"),
          _terminal(popen(("exec setpriv --pdeathsig TERM xterm -geometry 80x20" + place +
                           " -e 'stty -echo; echo > " + _file.string() + "; head -n 1 > " + _file.string() +
                           "' 2> /dev/null")
                              .c_str(),
                          "we"),
                    &pclose) {
        REQUIRE(Installation::waitFor([&] { return std::filesystem::exists(_file); }));
    }

    // Everything up to the return key, with which the terminal goes.
    std::string text() {
        _terminal.reset();
        std::ifstream file(_file);
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    const std::filesystem::path _file;
    std::unique_ptr<std::FILE, decltype(&pclose)> _terminal;
};

} // namespace

TEST_CASE("The technician's mouse and keys work on the customer's desktop") {
    const ScreenSession session("1024x768");
    const Technician technician(session);
    Typist typist(session, "+100+100");
    technician.screen.act("mousemove " + technician.at(300, 250) + " click 1");
    technician.screen.act("type --delay 30 'Hello, World!'");
    technician.screen.act("key Return");
    CHECK(typist.text() == "Hello, World!\n");
    CHECK(outputOf("xdotool getmouselocation").rfind("x:300 y:250 ", 0) == 0);
    CHECK(technician.page.browser().log() == "");
}
