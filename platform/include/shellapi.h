#pragma once

// Command lines, and starting a file the way a person does.
// Real for programs; a web address becomes a line in the machine's journal; the consent prompt of "runas" is
// answered by a setting of the simulated machine.

#include "windef.h"

// Splits a command line as a program's start-up code does. The caller releases the list with LocalFree.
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

// The caller gets the process handle and closes it.
constexpr ULONG SEE_MASK_NOCLOSEPROCESS = 0x00000040;

constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWNOACTIVATE = 4;

BOOL ShellExecuteExW(SHELLEXECUTEINFOW* info);
// More than 32 when it was started.
HINSTANCE ShellExecuteW(HWND window, LPCWSTR verb, LPCWSTR file, LPCWSTR parameters, LPCWSTR directory,
                        int show);
