#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace platform {

// The folder with all data of the simulated machine: MACHINE_DIR, or a folder in the user's state folder.
// Creates it if possible.
std::filesystem::path machineFolder();

// Returns false after the machine was deleted. Its programs may still run then. Creates nothing.
bool machineExists();

// The machine's folder for the environment of any process. `variable` returns the values, as getenv does.
std::string machineFolderOf(const std::function<const char*(const char* name)>& variable);

} // namespace platform
