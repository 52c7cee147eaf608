#pragma once

#include <chrono>
#include <string>
#include <string_view>
#include <vector>

#include "windef.h"

namespace platform {

struct JournalEntry {
    std::chrono::system_clock::time_point time;
    DWORD process;
    std::string program;
    std::string text;
};

// Writes a line about an action that is only simulated, such as a restart, an opened address or Ctrl+Alt+Del.
// All users of the machine can read it, so don't write secrets.
void journal(std::string_view text);

// Oldest first.
std::vector<JournalEntry> journalEntries();

} // namespace platform
