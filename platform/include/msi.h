#pragma once

// Installed programs.
// Real: the packages of Debian. Their sizes are in the Uninstall key of the registry. They are those of the
// last count.

#include "windef.h"

enum MSIINSTALLCONTEXT { MSIINSTALLCONTEXT_MACHINE = 4 };

constexpr std::size_t productCodeLength = 38;

// The index begins with 0, in the order of the names. `code` needs room for 39 characters. All programs are
// installed for the whole computer, so the user's identifier is empty.
UINT MsiEnumProductsExW(LPCWSTR product, LPCWSTR user, DWORD context, DWORD index, LPWSTR code,
                        MSIINSTALLCONTEXT* found, LPWSTR sid, DWORD* sidLength);
// `length` is in characters: the size of the buffer with the final zero, then the length of the text without
// it.
UINT MsiGetProductInfoExW(LPCWSTR code, LPCWSTR user, MSIINSTALLCONTEXT context, LPCWSTR property,
                          LPWSTR value, DWORD* length);
