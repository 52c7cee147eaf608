#pragma once

#include <string>

#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

// An agent, and the service by which technicians reach its computer. Whoever sits there is played without
// windows.
struct ReachedAgent {
    // With more parameters for its file, as InstalledAgent takes them.
    explicit ReachedAgent(const ServerProcess* proxy = nullptr, const std::string& more = {});

    // Returns when the agent runs as a service and is within reach.
    void start() const;

    // Whether the service's answer comes to hold the text.
    bool shows(const std::string& question, const std::string& part) const;

    const StandIn servers;
    const InstalledAgent client;
    const MachineScreen screen;
};
