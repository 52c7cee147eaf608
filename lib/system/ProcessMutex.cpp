#include "system/ProcessMutex.h"

#include "system/ObjectOwner.h"
#include "system/Users.h"

namespace common {

ProcessMutex::ProcessMutex(const std::string& baseName, int mode)
    : _name("Global\\" + baseName + (mode == 1 ? "Service" : "")) {}

ProcessMutex::CreateResult ProcessMutex::create() {
    _handle.reset(CreateMutexA(nullptr, TRUE, _name.c_str()));
    switch (const auto error = GetLastError()) {
        case ERROR_SUCCESS:
            return CreateResult::Created;
        case ERROR_ALREADY_EXISTS:
            return isForeignObject(_handle.get()) ? CreateResult::Foreign : CreateResult::AlreadyExists;
        case ERROR_ACCESS_DENIED:
            // None of ours keeps those out who may do everything.
            return util::isElevated() ? CreateResult::Foreign : CreateResult::AlreadyExists;
        default:
            _logger.warning("Failed to open process mutex. Error: 0x%x", error);
            return CreateResult::Failed;
    }
}

bool ProcessMutex::existsElsewhere() {
    const ScopedHandle mutex(OpenMutexA(SYNCHRONIZE, FALSE, _name.c_str()));
    if (mutex.isValid()) return !isForeignObject(mutex.get());
    const auto error = GetLastError();
    if (error == ERROR_ACCESS_DENIED) return true;
    if (error != ERROR_FILE_NOT_FOUND) _logger.warning("Failed to open process mutex. Error: 0x%x", error);
    return false;
}

} // namespace common
