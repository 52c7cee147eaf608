#pragma once

#include <chrono>
#include <cstdlib>
#include <sstream>
#include <string>

#include "support/ScreenSession.h"
#include "support/TechnicianScreen.h"

// A technician with a real mouse at the page, which shows the customer's screen.
class TechnicianAtWork {
public:
    explicit TechnicianAtWork(const StandIn& backend) : page(backend, screen.display()) {
        page.browser().waitFor("document.querySelector('#screen video').videoWidth");
        // Only a mouse event tells where the page is on the technician's screen.
        page.browser().waitFor(
            "(addEventListener('mousemove', event => window.seen = event, {capture: true}), true)");
        do {
            screen.act("mousemove 800 500 mousemove_relative 1 1");
        } while (page.browser().waitFor("String(!!window.seen)") != "\"true\"");
    }

    // Where a pixel of the customer's screen is on the technician's screen, as arguments for xdotool.
    std::string at(int x, int y) const {
        return place(R"((() => {
            const video = document.querySelector('#screen video'), box = video.getBoundingClientRect();
            const scale = Math.min(box.width / video.videoWidth, box.height / video.videoHeight);
            return [(box.width - video.videoWidth * scale) / 2 + box.left + ()" +
                     std::to_string(x) + R"( + 0.5) * scale,
                    (box.height - video.videoHeight * scale) / 2 + box.top + ()" +
                     std::to_string(y) + " + 0.5) * scale]; })()");
    }
    std::string button(const std::string& name) const {
        return place("[...document.querySelectorAll('button')].filter(each => each.innerText === '" + name +
                     "').map(each => each.getBoundingClientRect()).flatMap(({x, y}) => [x + 9, y + 9])");
    }

    const TechnicianScreen screen;
    const ScreenPage page;

private:
    std::string place(const std::string& inPage) const {
        const auto text = page.browser().waitFor(
            "((x, y) => [seen.screenX - seen.clientX + x, seen.screenY - seen.clientY + y].map(Math.floor)"
            ".join(' '))(..." +
            inPage + ')');
        return text.substr(1, text.size() - 2);
    }
};

// Waits until the customer's pointer is here. One pixel of difference is allowed, since the technician's
// picture may be smaller than the screen.
inline bool isPointerAt(int x, int y, std::chrono::seconds limit = std::chrono::seconds(10)) {
    const auto isNear = [&] {
        std::istringstream place(outputOf("xdotool getmouselocation | tr -c '0-9\\n' ' '"));
        int atX = 0, atY = 0;
        return place >> atX >> atY && std::abs(atX - x) <= 1 && std::abs(atY - y) <= 1;
    };
    return Installation::waitFor(isNear, limit);
}
