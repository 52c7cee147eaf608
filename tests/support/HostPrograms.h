#pragma once

#include <string>

// Runs a shell command outside of the simulated machine, without its output. Throws when the command fails.
void runOnHost(const std::string& command);
// Returns the output of a shell command, also when the command fails.
std::string outputOf(const std::string& command);
