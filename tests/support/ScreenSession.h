#pragma once

#include <string>

#include "support/Browser.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

// A support session with a real screen. The customer waits for a technician.
class ScreenSession {
public:
    enum class Client {
        // The test plays the customer's windows, see Customer.h.
        Played,
        // Also played, but the client runs as a Windows service, which restarts crashed processes.
        Service,
        // The client has its real windows, and runs as a Windows service.
        Whole,
    };

    // `settings` are members of the client's parameter file: "\"DrawMouseCursor\":\"1\"".
    explicit ScreenSession(const std::string& screenSize, const std::string& settings = {},
                           Client kind = Client::Played);

    const StandIn backend;
    const Installation client;

private:
    const MachineScreen _screen;
};

// The technician's page in a browser, with the customer's screen.
class ScreenPage {
public:
    // Picks up the session if no technician has done so. With `display`, the browser has a window there.
    explicit ScreenPage(const StandIn& backend, const std::string& display = {});

    // Waits until the picture has this size, and this colour (0xRRGGBB) at this place. The codec may change
    // the colour by the tolerance.
    void sees(const std::string& size, int x, int y, int colour, int tolerance = 12) const;
    // Waits until the page shows this reason in place of the picture.
    void isTold(const std::string& reason) const;
    // Selects a monitor by the beginning of its name.
    void choose(const std::string& monitor) const;
    void reload() const;
    // Saves the picture of the customer's screen as a PNG file, pixel by pixel.
    void savePicture(const std::string& file) const;

    const Browser& browser() const { return _browser; }

private:
    const StandIn& _backend;
    const Browser _browser;
};
