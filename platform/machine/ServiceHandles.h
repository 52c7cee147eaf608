#pragma once

#include "platform/machine/Services.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "winerror.h"

// What a SC_HANDLE stands for: the service manager or a service, with the rights it was opened with.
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

// Calls `work` with the service behind the handle if it was opened with the rights that are needed.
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
