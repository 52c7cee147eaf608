#include <algorithm>

#include "platform/machine/ServiceHandles.h"
#include "platform/machine/TextWriter.h"

// Lists services in pages.
namespace {

using namespace platform;

bool isWanted(const Service& service, DWORD state) {
    return (state & (service.isStopped() ? SERVICE_INACTIVE : SERVICE_ACTIVE)) != 0;
}

// Writes as many services as fit into the buffer, beginning where the last page has ended. `fill` writes a
// record without its texts.
template <typename Record, typename Fill>
BOOL enumerate(SC_HANDLE manager, DWORD type, DWORD state, Record* records, DWORD size, DWORD* needed,
               DWORD* count, DWORD* resume, Fill fill) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        if (const auto error = checkManager(manager, SC_MANAGER_ENUMERATE_SERVICE)) return error;
        auto page = (type & SERVICE_WIN32_OWN_PROCESS) ? services() : std::vector<Service>();
        const auto from = resume ? static_cast<ServiceId>(*resume) : 0;
        page.erase(std::remove_if(
                       page.begin(), page.end(),
                       [&](const auto& service) { return service.id <= from || !isWanted(service, state); }),
                   page.end());

        std::size_t used = 0, fitting = 0, rest = 0;
        for (const auto& service : page) {
            const auto cost =
                sizeof(Record) + TextWriter::sizeOf(service.name) + TextWriter::sizeOf(service.displayName);
            if (rest == 0 && used + cost <= size) {
                used += cost;
                ++fitting;
            } else {
                rest += cost;
            }
        }
        TextWriter texts(records + fitting);
        for (std::size_t i = 0; i < fitting; ++i) {
            records[i] = fill(page[i]);
            records[i].lpServiceName = texts.put(page[i].name);
            records[i].lpDisplayName = texts.put(page[i].displayName);
        }
        *count = static_cast<DWORD>(fitting);
        *needed = static_cast<DWORD>(rest);
        if (resume && rest == 0) *resume = 0;
        if (resume && rest > 0 && fitting > 0) *resume = static_cast<DWORD>(page[fitting - 1].id);
        return rest == 0 ? ERROR_SUCCESS : ERROR_MORE_DATA;
    }));
}

} // namespace

BOOL EnumServicesStatusExW(SC_HANDLE manager, SC_ENUM_TYPE, DWORD type, DWORD state, BYTE* services,
                           DWORD size, DWORD* needed, DWORD* count, DWORD* resume, LPCWSTR) {
    return enumerate(manager, type, state, reinterpret_cast<ENUM_SERVICE_STATUS_PROCESSW*>(services), size,
                     needed, count, resume, [](const Service& service) {
                         const auto& status = service.status;
                         const bool isRunning = !service.isStopped() && service.process;
                         return ENUM_SERVICE_STATUS_PROCESSW{
                             nullptr,
                             nullptr,
                             {status.dwServiceType, status.dwCurrentState, status.dwControlsAccepted,
                              status.dwWin32ExitCode, status.dwServiceSpecificExitCode, status.dwCheckPoint,
                              status.dwWaitHint, isRunning ? service.process->id : 0, 0}};
                     });
}
