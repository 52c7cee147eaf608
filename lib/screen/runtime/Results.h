#pragma once

#include <string>

#include "windef.h"

// The results of the library's calls. Values outside of the library's own range are error codes of Windows.
enum QDMResult : DWORD {
    QDMSuccess = 0,
    QDMUnknownError = 0x83FF0000,
    QDMInvalidParameter = 0x83FF0001,
    QDMNotFound = 0x83FF0002,
    QDMFailure = 0x83FF0003,
    QDMNotImplemented = 0x83FF0004,
    QDMAccessDenied = 0x83FF0005,
    // The customer uses mouse or keyboard.
    QDMLocallyOverridden = QDMAccessDenied,
    QDMNoMemory = 0x83FF0006,
    QDMTimeout = 0x83FF0007,
    QDMAlreadyInitialized = 0x83FF0009,
    QDMInUse = 0x83FF000B,
    QDMDiskFull = 0x83FF000C,
    QDMAlreadyExists = 0x83FF000D,
    // The object must be made again.
    QDMRebuild = 0x83FF000E,
    QDMBufferTooSmall = 0x83FF000F,
    QDMNotRunning = 0x83FF0012,
    QDMNoGrabber = 0x83FF0501,
};

// Translates an error code of Windows into one of the library. Unknown codes stay.
DWORD QDMMapWindowsError(DWORD error);

// "Operation timed out. (0x83FF0007)", "Access is denied. (5)". Only the number when there is no text for it.
std::string QDMGetErrorText(DWORD result);
// The last error of the calling thread.
std::string QDMGetLastErrorText();
