#pragma once

#include <string>

#include "support/Browser.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

// A customer with a screen, who has come into a support session and waits for a technician.
class ScreenSession {
public:
    enum class Client {
        // The test plays the customer, see Customer.h.
        Played,
        // The same as a service of the computer, which starts again whatever crashes.
        Service,
        // With its real windows, and as a service of the computer.
        Whole,
    };

    // The settings are members of the client's parameter file: "\"DrawMouseCursor\":\"1\"".
    explicit ScreenSession(const std::string& screenSize, const std::string& settings = {},
                           Client kind = Client::Played);

    const StandIn backend;
    const Installation client;

private:
    const MachineScreen _screen;
};

// The page of the technician who helps, and what it shows of the screen.
class ScreenPage {
public:
    // Picks up when nobody has.
    // On a display of the technician's, the browser has a window.
    explicit ScreenPage(const StandIn& backend, const std::string& display = {});

    // Waits until the picture has that size, and that colour (0xRRGGBB) at a place but for what a codec does
    // to it.
    void sees(const std::string& size, int x, int y, int colour, int tolerance = 12) const;
    // Waits until there is no picture, for that reason.
    void isTold(const std::string& reason) const;
    // By the beginning of its name.
    void choose(const std::string& monitor) const;
    void reload() const;
    // What the page has of the customer's screen, pixel by pixel, as a PNG file.
    void savePicture(const std::string& file) const;

    const Browser& browser() const { return _browser; }

private:
    const StandIn& _backend;
    const Browser _browser;
};
