/*
 * Translates the errors of Linux into those of Windows and keeps them as the last error, so that a
 * function can report a failure in its return statement.
 */
#include "platform/system/Errors.h"

#include <cerrno>

#include "winbase.h"

namespace platform {

DWORD errorFromErrno(int error) {
    switch (error) {
        case 0:
            return ERROR_SUCCESS;
        case ENOENT:
            return ERROR_FILE_NOT_FOUND;
        case ENOTDIR:
            return ERROR_PATH_NOT_FOUND;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR:
            return ERROR_ACCESS_DENIED;
        case EBADF:
            return ERROR_INVALID_HANDLE;
        case EEXIST:
            return ERROR_FILE_EXISTS;
        case EINVAL:
            return ERROR_INVALID_PARAMETER;
        case ENAMETOOLONG:
            return ERROR_FILENAME_EXCED_RANGE;
        case ENOSPC:
        case EDQUOT:
        case EFBIG:
            return ERROR_DISK_FULL;
        default:
            // An unlisted error still counts as a failure and never as success.
            return ERROR_GEN_FAILURE;
    }
}

bool failFromErrno() {
    // Must follow the failed call directly, since other calls can change errno.
    SetLastError(errorFromErrno(errno));
    return false;
}

bool succeeded(DWORD error) {
    // Success leaves the former last error in place.
    if (error != ERROR_SUCCESS) SetLastError(error);
    return error == ERROR_SUCCESS;
}

} // namespace platform
