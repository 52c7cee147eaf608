#pragma once

#include <string>
#include <vector>

// Starts a program of the host that ends together with this one, also after a crash. Its output goes to
// `output`, if that is given. Returns false when there is no such program.
bool startCompanion(std::vector<std::string> arguments, int output = -1);

// An X server that only accepts programs of this user with the right key.
struct DisplayServer {
    std::string display; // ":5"; empty when none could be started
    std::string authority;
};

// Starts the X server in a window, or without a display only in memory. The key is stored in the folder.
// `without` names an extension to leave out.
DisplayServer startDisplayServer(const std::string& size, const std::string& title, const std::string& folder,
                                 const std::string& missingExtension = {});
