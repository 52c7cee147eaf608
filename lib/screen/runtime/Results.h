#pragma once

#include <string>

#include "windef.h"

// How the library's calls end. What is not in the library's own range is an error code of the system.
enum QDMResult : DWORD {
    QDMSuccess = 0,
    QDMUnknownError = 0x83FF0000,
    QDMInvalidParameter = 0x83FF0001,
    QDMNotFound = 0x83FF0002,
    QDMFailure = 0x83FF0003,
    QDMNotImplemented = 0x83FF0004,
    QDMAccessDenied = 0x83FF0005,
    // The customer is using mouse or keyboard.
    QDMLocallyOverridden = QDMAccessDenied,
    QDMNoMemory = 0x83FF0006,
    QDMTimeout = 0x83FF0007,
    QDMAlreadyInitialized = 0x83FF0009,
    QDMInUse = 0x83FF000B,
    QDMDiskFull = 0x83FF000C,
    QDMAlreadyExists = 0x83FF000D,
    // Whoever says so has to be made anew.
    QDMRebuild = 0x83FF000E,
    QDMBufferTooSmall = 0x83FF000F,
    QDMNotRunning = 0x83FF0012,
    QDMNoGrabber = 0x83FF0501,
};

// The library's word for an error of the system's, or the same code when it has none.
DWORD QDMMapWindowsError(DWORD error);

// "Operation timed out. (0x83FF0007)", "Access is denied. (5)". Only the number when there are no words for
// it.
std::string QDMGetErrorText(DWORD result);
// Of the calling thread.
std::string QDMGetLastErrorText();
