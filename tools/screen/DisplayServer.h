#pragma once

#include <string>
#include <vector>

// Starts a program of the host that ends with this one, however that ends. What it prints goes to `output`,
// if that is given. False when there is no such program.
bool startCompanion(std::vector<std::string> arguments, int output = -1);

// An X server that only this user's programs with the right key may use.
struct DisplayServer {
    std::string display; // ":5"; empty when none could be started
    std::string authority;
};

// In a window where there is a display already, otherwise in memory only. The key is kept in the folder.
// Without an extension of X, if one is named.
DisplayServer startDisplayServer(const std::string& size, const std::string& title, const std::string& folder,
                                 const std::string& missingExtension = {});
