#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "support/Built.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

// A computer without an agent, with a screen and servers. Requests for administrator rights are accepted
// automatically.
struct Reach {
    static constexpr char program[] = "VeyradeskUnattended.exe";

    Reach();

    // The command that installs an agent with a new invitation.
    std::string installation(const std::string& company,
                             const std::filesystem::path& package = built("tools/unattended-updater.exe"),
                             const std::string& host = {}) const;
    template <typename... Arguments>
    bool installs(const Arguments&... arguments) const {
        return std::system(installation(arguments...).c_str()) == 0;
    }
    // Throws when the installation fails.
    void install(const std::string& company) const;
    // Removes the agent in the way of an administrator.
    void remove(const std::string& company) const;
    // Waits until the agent is completely removed.
    bool isRemoved(const std::string& company) const;
    std::filesystem::path folder(const std::string& company) const;
    static std::wstring serviceOf(const std::string& company);

    // Repeats the command until a line of the servers' answer contains all parts.
    bool shows(const std::string& question, const std::vector<std::string>& parts,
               std::chrono::seconds limit = std::chrono::seconds(60)) const;
    bool lists(const std::vector<std::string>& parts) const { return shows("devices", parts); }

    const StandIn service;
    const Installation machine;
    const MachineScreen screen;
};
