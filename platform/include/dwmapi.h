#pragma once

// Whether the system draws each window apart and puts the desktop together from them.
// Simulated: a setting of the machine, which programs and `machine set composition` change.

#include "windef.h"
#include "winerror.h"

constexpr UINT DWM_EC_DISABLECOMPOSITION = 0;
constexpr UINT DWM_EC_ENABLECOMPOSITION = 1;

HRESULT DwmIsCompositionEnabled(BOOL* isEnabled);
// All windows of the machine get WM_DWMCOMPOSITIONCHANGED.
HRESULT DwmEnableComposition(UINT action);

// A DWORD, which is none for what the system draws. It keeps windows of its own that count as visible, and
// draws them when they are needed.
constexpr DWORD DWMWA_CLOAKED = 14;
HRESULT DwmGetWindowAttribute(HWND window, DWORD attribute, void* value, DWORD size);
