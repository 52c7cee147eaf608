#pragma once

#include <string>
#include <utility>

#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

// A support session with the real processes: a technician at the stand-in, and a customer who has just
// started the client, and is played without windows.
class SupportSession {
public:
    // How a customer gets the client.
    enum class Way { Pin, Link };

    // Among the computer's programs, or where a download goes on: in the user's own folder.
    enum class Place { Programs, Download };

    // The machine may play something before the client starts.
    explicit SupportSession(const Installation::Arguments& arguments = {},
                            const ServerProcess* proxy = nullptr, Way way = Way::Pin,
                            Place place = Place::Programs, const std::string& before = {});

    void technician(const std::string& command) const { backend.tell(command); }
    bool isListedAs(const std::string& state) const;

    // Whether what the client has said last, of anything, comes to hold the text.
    bool says(const std::string& text) const;

    // How often each side has a line of the chat. Waits until both have it.
    std::pair<int, int> copies(const std::string& line) const;

    // Everything that belongs to the client.
    bool hasEnded() const;
    bool isRemoved() const;

    const StandIn backend;
    const Installation client;
    const MachineScreen screen;
};
