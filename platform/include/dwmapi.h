#pragma once

// Whether Windows keeps a picture of each window and composes the desktop from them.
// Simulated: a setting of the machine, which programs and `machine set composition` change.

#include "windef.h"
#include "winerror.h"

constexpr UINT DWM_EC_DISABLECOMPOSITION = 0;
constexpr UINT DWM_EC_ENABLECOMPOSITION = 1;

HRESULT DwmIsCompositionEnabled(BOOL* isEnabled);
// All windows of the machine get WM_DWMCOMPOSITIONCHANGED.
HRESULT DwmEnableComposition(UINT action);
