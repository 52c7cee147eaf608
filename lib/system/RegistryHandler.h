#pragma once

#include "windows.h"
#include "winreg.h"

namespace common {

// Numbers in the registry, below HKEY_LOCAL_MACHINE. The results are the registry's own codes.
class RegistryHandler {
public:
    // A missing value gives no line in the log.
    static LSTATUS getValue(LPCWSTR subkey, LPCWSTR name, DWORD& value);
    static LSTATUS setValue(DWORD value, LPCWSTR subkey, LPCWSTR name);
    static LSTATUS deleteValue(LPCWSTR subkey, LPCWSTR name);
};

} // namespace common
