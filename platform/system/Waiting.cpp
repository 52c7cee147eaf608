#include <chrono>
#include <thread>

#include "platform/system/Object.h"
#include "synchapi.h"
#include "winbase.h"

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    const auto object = platform::findObject(handle);
    const auto timeout =
        milliseconds == INFINITE ? platform::forever : std::chrono::milliseconds(milliseconds);
    const auto signalled = object ? object->wait(timeout) : std::nullopt;
    if (!signalled) {
        SetLastError(ERROR_INVALID_HANDLE);
        return WAIT_FAILED;
    }
    if (!*signalled) return WAIT_TIMEOUT;
    return object->isAbandoned() ? WAIT_ABANDONED : WAIT_OBJECT_0;
}

void Sleep(DWORD milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}
