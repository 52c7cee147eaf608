#pragma once

// Whether a program's file has changed since it was signed. wincrypt.h tells who has signed it.

#include "guiddef.h"
#include "windef.h"

struct WINTRUST_FILE_INFO {
    DWORD cbStruct;
    LPCWSTR pcwszFilePath;
    HANDLE hFile;
    GUID* pgKnownSubject;
};
struct WINTRUST_DATA {
    DWORD cbStruct;
    void* pPolicyCallbackData;
    void* pSIPClientData;
    DWORD dwUIChoice;
    DWORD fdwRevocationChecks;
    DWORD dwUnionChoice;
    WINTRUST_FILE_INFO* pFile;
    DWORD dwStateAction;
    HANDLE hWVTStateData;
    LPCWSTR pwszURLReference;
    DWORD dwProvFlags;
    DWORD dwUIContext;
};

constexpr DWORD WTD_UI_NONE = 2;
constexpr DWORD WTD_CHOICE_FILE = 1;
constexpr DWORD WTD_HASH_ONLY_FLAG = 0x200;

constexpr GUID WINTRUST_ACTION_GENERIC_VERIFY_V2{
    0xAAC56B, 0xCD44, 0x11D0, {0x8C, 0xC2, 0x00, 0xC0, 0x4F, 0xC2, 0x95, 0xEE}};

constexpr LONG TRUST_E_NOSIGNATURE = static_cast<LONG>(0x800B0100);
constexpr LONG TRUST_E_BAD_DIGEST = static_cast<LONG>(0x80096010);

// Compares the file with its signature, and checks nothing else.
LONG WinVerifyTrust(HWND window, GUID* action, void* data);
