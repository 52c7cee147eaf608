#pragma once

#include <optional>
#include <string>
#include <vector>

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
    // For a function that opens a key. Closes the former key.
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

// Reads the whole value, without the zero at its end. Nothing when the value is missing, or has another type.
std::optional<std::wstring> readText(HKEY key, const std::wstring& name, DWORD type = REG_SZ);
// Writes a value and returns the registry's code. The empty name is the key's default value.
LSTATUS writeText(HKEY key, const std::wstring& name, const std::wstring& text);

struct RegValue {
    std::wstring name;
    DWORD type;
};
std::vector<RegValue> valuesOf(HKEY key);

} // namespace common::util
