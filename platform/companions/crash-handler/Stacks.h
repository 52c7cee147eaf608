#pragma once

#include <sys/types.h>

#include <string>

// What each thread of the process is doing, as text. The crashed one comes first, from the place of the crash
// on. Stops every thread for a moment.
std::string describeStacks(pid_t process, pid_t crashedThread);
