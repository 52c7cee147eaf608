
/*
 * Lists the programs of the shell first and then the running host processes, as one array for the
 * caller. Each record carries its name beside the structure, whose name pointer stays null until
 * packForCaller handles both. The count is set to 0 when packing yields no memory.
 */
#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/system/CallerMemory.h"
#include "platform/system/Errors.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"
#include "wtsapi32.h"

BOOL WTSEnumerateProcessesW(HANDLE, DWORD, DWORD, WTS_PROCESS_INFOW** result, DWORD* count) {
    using namespace platform;
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        std::vector<std::pair<WTS_PROCESS_INFOW, std::wstring>> records;
        for (const auto& process : shellProcesses()) {
            records.push_back({{process.session, process.id, nullptr}, process.name});
        }
        for (const auto& process : runningProcesses()) {
            // Callers get the bare file name, as for the shell's programs, and not the path.
            records.push_back({{process.identity.session, process.id, nullptr},
                               text::toWide(process.executable.filename().native())});
        }
        *result = packForCaller(records, &WTS_PROCESS_INFOW::pProcessName);
        *count = *result ? static_cast<DWORD>(records.size()) : 0;
        return *result ? ERROR_SUCCESS : ERROR_NOT_ENOUGH_MEMORY;
    }));
}
