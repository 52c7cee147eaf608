#include "system/ProcessMutex.h"

#include <openssl/sha.h>

#include "text/Base64.h"

namespace common {
namespace {

bool take(HANDLE mutex) {
    const auto result = WaitForSingleObject(mutex, 0);
    return result == WAIT_OBJECT_0 || result == WAIT_ABANDONED;
}

} // namespace

ProcessMutex::ProcessMutex(const std::string& baseName, Mode mode)
    : _name((mode == InSession ? "Local\\" : "Global\\") + baseName + (mode == AsService ? "Service" : "")) {}

ProcessMutex::~ProcessMutex() {
    ReleaseMutex(_handle.get());
}

ProcessMutex::CreateResult ProcessMutex::create() {
    _handle.reset(CreateMutexA(nullptr, FALSE, _name.c_str()));
    if (_handle.isValid()) return take(_handle.get()) ? CreateResult::Created : CreateResult::AlreadyExists;
    const auto error = GetLastError();
    if (error == ERROR_ACCESS_DENIED) return CreateResult::AlreadyExists;
    _logger.warning("Failed to open process mutex. Error: 0x%x", error);
    return CreateResult::Failed;
}

void ProcessMutex::takeTurn(std::chrono::seconds longest) {
    const auto end = std::chrono::steady_clock::now() + longest;
    while (create() == CreateResult::AlreadyExists && std::chrono::steady_clock::now() < end) Sleep(20);
}

bool ProcessMutex::isHeldElsewhere() {
    const ScopedHandle mutex(OpenMutexA(SYNCHRONIZE, FALSE, _name.c_str()));
    if (mutex.isValid()) {
        const bool isFree = take(mutex.get());
        if (isFree) ReleaseMutex(mutex.get());
        return !isFree;
    }
    const auto error = GetLastError();
    if (error != ERROR_FILE_NOT_FOUND && error != ERROR_ACCESS_DENIED)
        _logger.warning("Failed to open process mutex. Error: 0x%x", error);
    return error == ERROR_ACCESS_DENIED;
}

std::string ProcessMutex::nameOfSession(const std::string& sessionId) {
    unsigned char digest[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(sessionId.data()), sessionId.size(), digest);
    return util::toHex(digest, sizeof(digest));
}

} // namespace common
