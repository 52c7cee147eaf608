#pragma once

#include "windef.h"

// How the library's calls end. Waits also give the system's own error codes.
enum QDMResult : DWORD {
    QDMSuccess = 0,
    QDMUnknownError = 0x83FF0000,
    QDMNoKeyboard = 0x83FF0002,
    QDMFailure = 0x83FF0003,
    // The customer is using mouse or keyboard.
    QDMLocallyOverridden = 0x83FF0005,
    QDMTimeout = 0x83FF0007,
    QDMAlreadyInitialized = 0x83FF0009,
    // Whoever says so has to be made anew.
    QDMRebuild = 0x83FF000E,
    QDMNotRunning = 0x83FF0012,
    QDMNoGrabber = 0x83FF0501,
};
