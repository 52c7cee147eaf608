#pragma once

#include <string>

// Runs a program of the host, quietly. Throws when it fails.
void runOnHost(const std::string& command);
// What it prints, whether it fails or not.
std::string outputOf(const std::string& command);
