#pragma once

#include <string>

#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

// An agent with its servers, on a computer with a screen. The agent's tray is played without windows.
struct ReachedAgent {
    // `more` are parameters for the agent's file, see InstalledAgent.
    explicit ReachedAgent(const ServerProcess* proxy = nullptr, const std::string& more = {});

    // Starts the agent as a Windows service, and waits until technicians can reach it.
    void start() const;

    // Repeats the command until the servers' answer contains the text.
    bool shows(const std::string& question, const std::string& part) const;

    const StandIn servers;
    const InstalledAgent client;
    const MachineScreen screen;
};
