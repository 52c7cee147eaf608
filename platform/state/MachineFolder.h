#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace platform {

// The folder that is the simulated machine: MACHINE_DIR, or a place in the user's state folder. It exists on
// return, if it can be made.
std::filesystem::path machineFolder();

// False once the machine has been thrown away, which may happen while programs of it run. Makes nothing.
bool machineExists();

// The one that a process belongs to, by the variables of its environment. `variable` finds them as getenv
// does.
std::string machineFolderOf(const std::function<const char*(const char* name)>& variable);

} // namespace platform
