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

// Notes what is only simulated because the host can't or must not do it: a restart, an opened address,
// Ctrl+Alt+Del. Anybody who uses the machine can read it: no secrets.
void journal(std::string_view text);

// Oldest first.
std::vector<JournalEntry> journalEntries();

} // namespace platform
