#pragma once

#include "windows.h"
#include "winreg.h"

namespace common::util {

// Owns an open registry key.
class RegKey {
public:
    RegKey() = default;
    ~RegKey() { close(); }
    RegKey(const RegKey&) = delete;
    RegKey& operator=(const RegKey&) = delete;

    HKEY get() const { return _key; }
    // For a call that opens a key. One that is open already is closed first.
    HKEY* receive() {
        close();
        return &_key;
    }
    void close() {
        if (_key) RegCloseKey(_key);
        _key = nullptr;
    }

private:
    HKEY _key = nullptr;
};

} // namespace common::util
