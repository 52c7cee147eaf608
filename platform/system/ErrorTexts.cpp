/*
 * Turns error codes into short English texts. FormatMessageW searches a constant table for the
 * number and copies its text into the caller's buffer. It returns the length without the closing
 * zero, or 0 after setting the last error. Nothing is allocated or changed here apart from that
 * buffer and the last error, so several threads can call it at once.
 */
#include <algorithm>
#include <iterator>
#include <string_view>

#include "errhandlingapi.h"
#include "winbase.h"

namespace {

// Sorted by number.
constexpr struct {
    DWORD error;
    // The view knows its length, which does not include a closing zero. So the zero must be added
    // after copying.
    std::wstring_view text;
} texts[] = {
    {ERROR_INVALID_FUNCTION, L"This function does not exist."},
    {ERROR_FILE_NOT_FOUND, L"There is no such file."},
    {ERROR_PATH_NOT_FOUND, L"There is no such folder."},
    {ERROR_ACCESS_DENIED, L"Access is denied."},
    {ERROR_INVALID_HANDLE, L"The handle is invalid."},
    {ERROR_NOT_ENOUGH_MEMORY, L"There is not enough memory."},
    {ERROR_INVALID_DATA, L"The data is invalid."},
    {ERROR_GEN_FAILURE, L"The system has failed to do it."},
    {ERROR_LOCK_VIOLATION, L"Another process has locked a part of the file."},
    {ERROR_NOT_SUPPORTED, L"The system can't do this."},
    {ERROR_FILE_EXISTS, L"The file exists already."},
    {ERROR_INVALID_PARAMETER, L"A parameter is wrong."},
    {ERROR_BUFFER_OVERFLOW, L"The name is too long."},
    {ERROR_DISK_FULL, L"The disk is full."},
    {ERROR_INSUFFICIENT_BUFFER, L"The buffer is too small."},
    {ERROR_INVALID_NAME, L"The name is invalid."},
    {ERROR_MOD_NOT_FOUND, L"There is no such module."},
    {ERROR_BUSY, L"It is in use."},
    {ERROR_ALREADY_EXISTS, L"There is one of this name already."},
    {ERROR_BAD_EXE_FORMAT, L"This is no program for this system."},
    {ERROR_FILENAME_EXCED_RANGE, L"The file's name is too long."},
    {ERROR_MORE_DATA, L"There is more data."},
    {ERROR_NO_MORE_ITEMS, L"There are no more of them."},
    {ERROR_DIRECTORY, L"The folder's name is invalid."},
    {ERROR_ELEVATION_REQUIRED, L"This needs an administrator's rights."},
    {ERROR_SERVICE_REQUEST_TIMEOUT, L"The service has not answered in time."},
    {ERROR_SERVICE_ALREADY_RUNNING, L"The service is running already."},
    {ERROR_SERVICE_DISABLED, L"The service is disabled."},
    {ERROR_SERVICE_DOES_NOT_EXIST, L"There is no such service."},
    {ERROR_SERVICE_NOT_ACTIVE, L"The service is not running."},
    {ERROR_SERVICE_MARKED_FOR_DELETE, L"The service is about to be deleted."},
    {ERROR_SHUTDOWN_IN_PROGRESS, L"The system is shutting down."},
    {ERROR_NOT_FOUND, L"It could not be found."},
    {ERROR_CANCELLED, L"The user has cancelled it."},
    {ERROR_PRIVILEGE_NOT_HELD, L"The process lacks a privilege that this needs."},
    {ERROR_LOGON_FAILURE, L"The user name or the password is wrong."},
    {ERROR_INVALID_WINDOW_HANDLE, L"There is no such window."},
    {ERROR_CANNOT_FIND_WND_CLASS, L"There is no such window class."},
    {ERROR_CLASS_ALREADY_EXISTS, L"The window class exists already."},
    {ERROR_INVALID_THREAD_ID, L"There is no such thread."},
};

} // namespace

// Only the number, the buffer and its size have an effect. The buffer must be memory of the
// caller, whatever the flags say.
DWORD FormatMessageW(DWORD, const void*, DWORD message, DWORD, LPWSTR buffer, DWORD size, std::va_list*) {
    // Searches from the start, so a new entry is found at any place. If a number stood there
    // twice, the first text would win.
    const auto* const known = std::find_if(std::begin(texts), std::end(texts),
                                           [&](const auto& each) { return each.error == message; });
    if (known == std::end(texts)) {
        // This replaces the last error. A caller that still needs the former one must save it
        // before the call.
        SetLastError(ERROR_NOT_FOUND);
        return 0;
    }
    const auto& text = known->text;
    // An equal size is too small as well, because of the zero. "Access is denied." has 17
    // characters, so it needs a size of 18, and 17 is returned. A text is never cut.
    if (text.size() >= size) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    // copy returns the number of characters written, which is also the place for the zero.
    buffer[text.copy(buffer, text.size())] = L'\0';
    return static_cast<DWORD>(text.size());
}
