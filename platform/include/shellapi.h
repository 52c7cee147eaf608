#pragma once

// Splits command lines, and opens files like a double click.
// Real for programs. A web address is only written to the machine's journal. A setting of the machine answers
// the consent prompt of "runas".

#include "windef.h"

// Splits a command line as programs do at their start. Release the list with LocalFree.
LPWSTR* CommandLineToArgvW(LPCWSTR commandLine, int* count);

struct SHELLEXECUTEINFOW {
    DWORD cbSize;
    ULONG fMask;
    HWND hwnd;
    LPCWSTR lpVerb;
    LPCWSTR lpFile;
    LPCWSTR lpParameters;
    LPCWSTR lpDirectory;
    int nShow;
    HANDLE hProcess;
};

// The caller gets the process handle and must close it.
constexpr ULONG SEE_MASK_NOCLOSEPROCESS = 0x00000040;

constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWNOACTIVATE = 4;

BOOL ShellExecuteExW(SHELLEXECUTEINFOW* info);
// Returns more than 32 on success.
HINSTANCE ShellExecuteW(HWND window, LPCWSTR verb, LPCWSTR file, LPCWSTR parameters, LPCWSTR directory,
                        int show);
