#pragma once

#include "windef.h"

// How the library's calls end. Waits also give the system's own error codes.
enum QDMResult : DWORD {
    QDMSuccess = 0,
    QDMNoKeyboard = 0x83FF0002,
    QDMFailure = 0x83FF0003,
    // The customer is using mouse or keyboard.
    QDMLocallyOverridden = 0x83FF0005,
    QDMTimeout = 0x83FF0007,
};
