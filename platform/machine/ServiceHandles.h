#pragma once

#include "platform/machine/Services.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "winerror.h"

// The object behind a SC_HANDLE: the service manager or a service, with the rights with which it was opened.
namespace platform {

struct OpenManager final : Object {
    explicit OpenManager(DWORD access) : access(access) {}

    const DWORD access;
};

struct OpenService final : Object {
    OpenService(ServiceId id, DWORD access) : id(id), access(access) {}

    const ServiceId id;
    const DWORD access;
};

DWORD checkManager(SC_HANDLE handle, DWORD needed);

// Calls `work` with the service, if the handle was opened with the needed rights.
template <typename Work>
BOOL withService(SC_HANDLE handle, DWORD needed, Work work,
                 DWORD whenDeleted = ERROR_SERVICE_MARKED_FOR_DELETE) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto opened = objectOf<OpenService>(handle);
        if (!opened) return ERROR_INVALID_HANDLE;
        if ((opened->access & needed) != needed) return ERROR_ACCESS_DENIED;
        const auto service = findService(opened->id);
        return service ? work(*service) : whenDeleted;
    }));
}

} // namespace platform
