#include "platform/machine/ServiceHandles.h"

#include <algorithm>
#include <cstring>

#include "platform/machine/Supervisor.h"
#include "platform/system/Identity.h"
#include "winbase.h"

namespace platform {
namespace {

// All users can query the services, and send a running one its own controls.
constexpr DWORD readingManager = READ_CONTROL | SC_MANAGER_CONNECT | SC_MANAGER_ENUMERATE_SERVICE;
constexpr DWORD readingService = READ_CONTROL | SERVICE_QUERY_CONFIG | SERVICE_QUERY_STATUS |
                                 SERVICE_INTERROGATE | SERVICE_USER_DEFINED_CONTROL;

bool isAllowed(DWORD access, DWORD forEverybody) {
    return (access & ~forEverybody) == 0 || threadIdentity().isAdministrator();
}

bool isAllowed(DWORD access, const Service& service) {
    auto rows = database::query("SELECT access FROM service WHERE id = ?", service.id);
    const auto stored = rows.next() ? rows.get<std::optional<database::Blob>>(0) : std::nullopt;
    if (!stored) return isAllowed(access, readingService);
    ACL list{};
    std::memcpy(&list, stored->data(), std::min(stored->size(), sizeof(list)));
    return (access & ~accessBy(list)) == 0;
}

} // namespace

DWORD checkManager(SC_HANDLE handle, DWORD needed) {
    const auto manager = objectOf<OpenManager>(handle);
    if (!manager) return ERROR_INVALID_HANDLE;
    return (manager->access & needed) == needed ? ERROR_SUCCESS : ERROR_ACCESS_DENIED;
}

} // namespace platform

using namespace platform;
using database::errorCodeOf;

SC_HANDLE OpenSCManagerW(LPCWSTR, LPCWSTR, DWORD access) {
    SC_HANDLE handle = nullptr;
    succeeded(errorCodeOf([&]() -> DWORD {
        if (!isAllowed(access, readingManager)) return ERROR_ACCESS_DENIED;
        keepServicesSupervised();
        handle = openHandle(std::make_shared<OpenManager>(access | SC_MANAGER_CONNECT));
        return ERROR_SUCCESS;
    }));
    return handle;
}

SC_HANDLE OpenServiceW(SC_HANDLE manager, LPCWSTR name, DWORD access) {
    SC_HANDLE handle = nullptr;
    succeeded(errorCodeOf([&]() -> DWORD {
        if (const auto error = checkManager(manager, SC_MANAGER_CONNECT)) return error;
        const auto service = findService(std::wstring_view(name));
        if (!service) return ERROR_SERVICE_DOES_NOT_EXIST;
        if (!isAllowed(access, *service)) return ERROR_ACCESS_DENIED;
        handle = openHandle(std::make_shared<OpenService>(service->id, access));
        return ERROR_SUCCESS;
    }));
    return handle;
}

BOOL CloseServiceHandle(SC_HANDLE handle) {
    return CloseHandle(handle);
}
