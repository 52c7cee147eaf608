#include "system/ProcessMutex.h"

#include "system/ObjectOwner.h"

namespace common {

ProcessMutex::ProcessMutex(const std::string& baseName, int mode)
    : _name("Global\\" + baseName + (mode == 1 ? "Service" : "")) {}

ProcessMutex::CreateResult ProcessMutex::create() {
    // Everybody may look at it. So one that keeps this process out is none of ours.
    SID everybody{};
    DWORD size = sizeof(everybody);
    SECURITY_DESCRIPTOR descriptor{};
    CreateWellKnownSid(WinAuthenticatedUserSid, nullptr, &everybody, &size);
    AddAccessAllowedAce(&descriptor.Dacl, ACL_REVISION, SYNCHRONIZE | READ_CONTROL, &everybody);
    SECURITY_ATTRIBUTES attributes{sizeof(attributes), &descriptor, FALSE};
    _handle.reset(CreateMutexA(&attributes, TRUE, _name.c_str()));
    switch (const auto error = GetLastError()) {
        case ERROR_SUCCESS:
            return CreateResult::Created;
        case ERROR_ALREADY_EXISTS:
        case ERROR_ACCESS_DENIED:
            return existsElsewhere() ? CreateResult::AlreadyExists : CreateResult::Foreign;
        default:
            _logger.warning("Failed to open process mutex. Error: 0x%x", error);
            return CreateResult::Failed;
    }
}

bool ProcessMutex::existsElsewhere() {
    const ScopedHandle mutex(OpenMutexA(SYNCHRONIZE | READ_CONTROL, FALSE, _name.c_str()));
    if (mutex.isValid()) return !isForeignObject(mutex.get());
    const auto error = GetLastError();
    if (error != ERROR_FILE_NOT_FOUND && error != ERROR_ACCESS_DENIED)
        _logger.warning("Failed to open process mutex. Error: 0x%x", error);
    return false;
}

} // namespace common
