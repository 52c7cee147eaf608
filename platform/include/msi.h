#pragma once

// Installed programs.
// Real: the packages of Debian. The Uninstall key of the registry has their sizes, as of the last time that
// they were counted.

#include "windef.h"

enum MSIINSTALLCONTEXT { MSIINSTALLCONTEXT_MACHINE = 4 };

constexpr std::size_t productCodeLength = 38;

// Counts from 0, in the order of their names; `code` has room for 39 characters. All are installed for the
// whole computer, so no user has a security identifier here.
UINT MsiEnumProductsExW(LPCWSTR product, LPCWSTR user, DWORD context, DWORD index, LPWSTR code,
                        MSIINSTALLCONTEXT* found, LPWSTR sid, DWORD* sidLength);
// `length` is in characters: the buffer's with room for the closing zero, then the text's without it.
UINT MsiGetProductInfoExW(LPCWSTR code, LPCWSTR user, MSIINSTALLCONTEXT context, LPCWSTR property,
                          LPWSTR value, DWORD* length);
