#pragma once

#include <sys/types.h>

#include <string>

// Describes the stacks of all threads as text. The crashed thread comes first, beginning at the place of the
// crash. Stops all threads for a moment.
std::string describeStacks(pid_t process, pid_t crashedThread);
