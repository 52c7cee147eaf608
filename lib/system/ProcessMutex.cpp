#include "system/ProcessMutex.h"

#include <openssl/sha.h>

#include "common/AccessList.h"
#include "system/ObjectOwner.h"
#include "text/Base64.h"

namespace common {
namespace {

bool take(HANDLE mutex) {
    const auto result = WaitForSingleObject(mutex, 0);
    return result == WAIT_OBJECT_0 || result == WAIT_ABANDONED;
}

} // namespace

ProcessMutex::ProcessMutex(const std::string& baseName, int mode)
    : _name("Global\\" + baseName + (mode == 1 ? "Service" : "")) {}

ProcessMutex::~ProcessMutex() {
    ReleaseMutex(_handle.get());
}

ProcessMutex::CreateResult ProcessMutex::create() {
    // Everybody may see whose it is. So one that keeps this process out is none of ours.
    SECURITY_DESCRIPTOR descriptor{};
    reserve(descriptor.Dacl, MUTEX_ALL_ACCESS);
    allow(descriptor.Dacl, WinAuthenticatedUserSid, READ_CONTROL);
    SECURITY_ATTRIBUTES attributes{sizeof(attributes), &descriptor, FALSE};
    _handle.reset(CreateMutexA(&attributes, FALSE, _name.c_str()));
    if (_handle.isValid()) {
        if (isForeignObject(_handle.get())) return CreateResult::Foreign;
        return take(_handle.get()) ? CreateResult::Created : CreateResult::AlreadyExists;
    }
    const auto error = GetLastError();
    if (error == ERROR_ACCESS_DENIED)
        return isHeldElsewhere() ? CreateResult::AlreadyExists : CreateResult::Foreign;
    _logger.warning("Failed to open process mutex. Error: 0x%x", error);
    return CreateResult::Failed;
}

void ProcessMutex::takeTurn(std::chrono::seconds longest) {
    const auto end = std::chrono::steady_clock::now() + longest;
    while (create() == CreateResult::AlreadyExists && std::chrono::steady_clock::now() < end) Sleep(20);
}

bool ProcessMutex::isHeldElsewhere() {
    const ScopedHandle mutex(OpenMutexA(MAXIMUM_ALLOWED, FALSE, _name.c_str()));
    if (mutex.isValid()) {
        if (isForeignObject(mutex.get())) return false;
        const bool isFree = take(mutex.get());
        if (isFree) ReleaseMutex(mutex.get());
        return !isFree;
    }
    const auto error = GetLastError();
    if (error != ERROR_FILE_NOT_FOUND && error != ERROR_ACCESS_DENIED)
        _logger.warning("Failed to open process mutex. Error: 0x%x", error);
    return false;
}

std::string ProcessMutex::nameOfSession(const std::string& sessionId) {
    unsigned char digest[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(sessionId.data()), sessionId.size(), digest);
    return util::toHex(digest, sizeof(digest));
}

} // namespace common
