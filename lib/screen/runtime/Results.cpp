#include "screen/runtime/Results.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "common/SystemError.h"
#include "winbase.h"

namespace {

constexpr DWORD firstOwn = 0x83FF0000;
constexpr DWORD lastOwn = 0x83FFFFFF;

struct Text {
    DWORD result;
    const char* text;
};
constexpr Text texts[] = {
    {0x83FF0000, "An unknown error occurred."},
    {0x83FF0001, "A parameter is incorrect."},
    {0x83FF0002, "Object cannot be found."},
    {0x83FF0003, "Unexpected error occurred."},
    {0x83FF0004, "The function is not implemented."},
    {0x83FF0005, "Access is denied."},
    {0x83FF0006, "Not enough memory available."},
    {0x83FF0007, "Operation timed out."},
    {0x83FF0008, "Object has been abandoned by the owning thread."},
    {0x83FF0009, "Object has already been initialized."},
    {0x83FF000A, "The requested operation is not supported on the object."},
    {0x83FF000B, "The object cannot be accessed because it is in use."},
    {0x83FF000C, "The disk is full."},
    {0x83FF000D, "Object already exists."},
    {0x83FF000E, "System reboot is required to complete the operation."},
    {0x83FF000F, "The buffer is too small."},
    {0x83FF0010, "Result has been truncated."},
    {0x83FF0100, "The stream has been closed."},
    {0x83FF0101, "The stream has been aborted."},
    {0x83FF0102, "The stream has been aborted by the peer."},
    {0x83FF0103, "Filtered stream has not been set."},
    {0x83FF0104, "The stream has already been shut down."},
    {0x83FF0105, "The stream has already an operation in progress."},
    {0x83FF0200, "Cannot resolve address."},
    {0x83FF0201, "Socket address is already in use."},
    {0x83FF0202, "The target machine actively refused the connection."},
    {0x83FF0300, "SSL library error."},
    {0x83FF0301, "SSL transport failure."},
    {0x83FF0302, "Certificate not trusted."},
    {0x83FF0303, "Certificate name mismatch."},
    {0x83FF0304, "Failed to decrypt message."},
    {0x83FF0305, "Certificate status is not accessible."},
    {0x83FF0400, "BL is offline."},
    {0x83FF0401, "Invalid call requested."},
    {0x83FF0402, "The DoS filter of the call locked the caller out."},
    {0x83FF0403, "Invalid request format."},
    {0x83FF0404, "Invalid parameter supplied."},
    {0x83FF0405, "Queue is full."},
    {0x83FF0406, "Call timed out."},
    {0x83FF0407, "Call canceled."},
    {0x83FF0408, "Call failed."},
    {0x83FF0409, "Request is too long."},
    {0x83FF040A, "Invalid DB."},
    {0x83FF040B, "Invalid queue."},
    {0x83FF040C, "Too many rows."},
    {0x83FF0501, "Can't open screen grabber."},
};

constexpr struct {
    DWORD error;
    QDMResult result;
} mapping[] = {
    {2, QDMNotFound},
    {3, QDMNotFound},
    {15, QDMNotFound},
    {53, QDMNotFound},
    {5, QDMAccessDenied},
    {8, QDMNoMemory},
    {14, QDMNoMemory},
    {16, QDMInUse},
    {32, QDMInUse},
    {39, QDMDiskFull},
    {112, QDMDiskFull},
    {80, QDMAlreadyExists},
    {183, QDMAlreadyExists},
    {87, QDMInvalidParameter},
    {123, QDMInvalidParameter},
    {131, QDMInvalidParameter},
    {267, QDMInvalidParameter},
    {487, QDMInvalidParameter},
    {998, QDMInvalidParameter},
    {120, QDMNotImplemented},
    {121, QDMTimeout},
    {258, QDMTimeout},
    {122, QDMBufferTooSmall},
};

} // namespace

DWORD QDMMapWindowsError(DWORD error) {
    const auto* const entry = std::find_if(std::begin(mapping), std::end(mapping),
                                           [&](const auto& each) { return each.error == error; });
    return entry == std::end(mapping) ? error : entry->result;
}

std::string QDMGetErrorText(DWORD result) {
    if (result < firstOwn || result > lastOwn) return common::describeSystemError(result);
    const auto* const entry = std::find_if(std::begin(texts), std::end(texts),
                                           [&](const Text& each) { return each.result == result; });
    char code[16];
    std::snprintf(code, sizeof code, " (0x%08X)", result);
    return (entry == std::end(texts) ? texts : entry)->text + std::string(code);
}

std::string QDMGetLastErrorText() {
    return QDMGetErrorText(GetLastError());
}
