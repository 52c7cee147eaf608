#pragma once

#include <string>
#include <utility>
#include <vector>

#include "windows.h"

// Empty when the value is missing or no text. The empty name is the key's default value.
std::wstring GetRegistryKeyString(HKEY root, const std::wstring& path, const std::wstring& name = {});

// Below HKEY_LOCAL_MACHINE. 0 when the value is missing or no number.
DWORD getRegistryDword(const std::wstring& path, const std::wstring& name);

// The names and texts of a key; values of other kinds are left out.
std::vector<std::pair<std::wstring, std::wstring>> getRegistryValues(HKEY key);
