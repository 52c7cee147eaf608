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

// A value whole, however long it is, without the zero that closes it. Nothing when the key has no such value,
// or one of another type.
std::optional<std::wstring> readText(HKEY key, const std::wstring& name, DWORD type = REG_SZ);
// Returns the registry's own code. The empty name is the key's default value.
LSTATUS writeText(HKEY key, const std::wstring& name, const std::wstring& text);

struct RegValue {
    std::wstring name;
    DWORD type;
};
std::vector<RegValue> valuesOf(HKEY key);

} // namespace common::util
