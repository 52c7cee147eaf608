#pragma once

#include <string>
#include <utility>

#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

// A support session with the client's real processes, except that the customer's windows are played. The
// customer has just started the client.
class SupportSession {
public:
    // How the customer has got the client.
    enum class Way { Pin, Link };

    // Whether the client is installed among the computer's programs, or runs from the user's own folder after
    // a download.
    enum class Place { Programs, Download };

    // `before` is a `machine` command that runs before the client starts.
    explicit SupportSession(const Installation::Arguments& arguments = {},
                            const ServerProcess* proxy = nullptr, Way way = Way::Pin,
                            Place place = Place::Programs, const std::string& before = {});

    void technician(const std::string& command) const { backend.tell(command); }
    bool isListedAs(const std::string& state) const;

    // Waits until one of the client's latest messages contains the text.
    bool says(const std::string& text) const;

    // How often the line is in the chat of the technician and of the customer. Waits until both have it.
    std::pair<int, int> copies(const std::string& line) const;

    // Waits until all processes of the client have ended.
    bool hasEnded() const;
    bool isRemoved() const;

    const StandIn backend;
    const Installation client;
    const MachineScreen screen;
};
