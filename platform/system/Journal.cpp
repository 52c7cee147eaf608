#include "platform/system/Journal.h"

#include "platform/state/Database.h"
#include "platform/system/ProcessTable.h"
#include "processthreadsapi.h"

namespace platform {
namespace {

using std::chrono::milliseconds;
using std::chrono::system_clock;

} // namespace

void journal(std::string_view text) {
    const auto now = std::chrono::duration_cast<milliseconds>(system_clock::now().time_since_epoch());
    database::run("INSERT INTO journal (time, process, program, text) VALUES (?, ?, ?, ?)", now.count(),
                  GetCurrentProcessId(), ownExecutable().filename().string(), text);
}

std::vector<JournalEntry> journalEntries() {
    std::vector<JournalEntry> entries;
    auto rows = database::query("SELECT time, process, program, text FROM journal ORDER BY id");
    while (rows.next()) {
        const auto [time, process, program, text] =
            rows.values<std::int64_t, DWORD, std::string, std::string>();
        entries.push_back({system_clock::time_point(milliseconds(time)), process, program, text});
    }
    return entries;
}

} // namespace platform
