#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "support/Built.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

// A computer that can have agents, with a screen and its service. Prompts for an administrator's rights are
// accepted.
struct Reach {
    static constexpr char program[] = "VeyradeskUnattended.exe";

    Reach();

    // The command that installs an agent, by an invitation of its own.
    std::string installation(const std::string& company,
                             const std::filesystem::path& package = built("tools/unattended-updater.exe"),
                             const std::string& host = {}) const;
    template <typename... Arguments>
    bool installs(const Arguments&... arguments) const {
        return std::system(installation(arguments...).c_str()) == 0;
    }
    // Throws when it can't be done.
    void install(const std::string& company) const;
    // As the computer's administrator does.
    void remove(const std::string& company) const;
    // Whether nothing is left of the agent but what was written down elsewhere; waits for that.
    bool isRemoved(const std::string& company) const;
    std::filesystem::path folder(const std::string& company) const;
    static std::wstring serviceOf(const std::string& company);

    // Whether a line of the service's answer comes to hold all of these.
    bool shows(const std::string& question, const std::vector<std::string>& parts,
               std::chrono::seconds limit = std::chrono::seconds(60)) const;
    bool lists(const std::vector<std::string>& parts) const { return shows("devices", parts); }

    const StandIn service;
    const Installation machine;
    const MachineScreen screen;
};
