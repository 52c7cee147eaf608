#pragma once

// Starting, finding and ending processes.
// Real, on /proc and posix_spawn. Every call sees the processes of this simulated machine only, and none that
// the host depends on. A started program shares our standard streams and no other descriptor.

#include "windef.h"

struct SECURITY_ATTRIBUTES;

struct PROCESS_INFORMATION {
    HANDLE hProcess;
    HANDLE hThread;
    DWORD dwProcessId;
    DWORD dwThreadId;
};

struct STARTUPINFOW {
    DWORD cb;
    LPWSTR lpDesktop;
    DWORD dwFlags;
    WORD wShowWindow;
};

constexpr DWORD STARTF_USESHOWWINDOW = 0x00000001;

constexpr DWORD CREATE_UNICODE_ENVIRONMENT = 0x00000400;
constexpr DWORD CREATE_NO_WINDOW = 0x08000000;

constexpr DWORD PROCESS_TERMINATE = 0x0001;
constexpr DWORD PROCESS_VM_READ = 0x0010;
constexpr DWORD PROCESS_QUERY_INFORMATION = 0x0400;
constexpr DWORD PROCESS_QUERY_LIMITED_INFORMATION = 0x1000;
constexpr DWORD PROCESS_ALL_ACCESS = 0x001FFFFF;

// The exit code of a process that has not ended.
constexpr DWORD STILL_ACTIVE = 259;
// What a process ends with that touches memory which isn't there.
constexpr DWORD EXCEPTION_ACCESS_VIOLATION = 0xC0000005;

BOOL CreateProcessW(LPCWSTR application, LPWSTR commandLine, SECURITY_ATTRIBUTES* process,
                    SECURITY_ATTRIBUTES* thread, BOOL inheritHandles, DWORD flags, void* environment,
                    LPCWSTR currentDirectory, STARTUPINFOW* startup, PROCESS_INFORMATION* information);
BOOL CreateProcessAsUserW(HANDLE token, LPCWSTR application, LPWSTR commandLine, SECURITY_ATTRIBUTES* process,
                          SECURITY_ATTRIBUTES* thread, BOOL inheritHandles, DWORD flags, void* environment,
                          LPCWSTR currentDirectory, STARTUPINFOW* startup, PROCESS_INFORMATION* information);

// A process that has ended can still be opened for query, to ask how it ended.
HANDLE OpenProcess(DWORD access, BOOL inheritHandle, DWORD processId);
BOOL TerminateProcess(HANDLE process, UINT exitCode);
BOOL GetExitCodeProcess(HANDLE process, DWORD* exitCode);
DWORD GetProcessId(HANDLE process);
BOOL ProcessIdToSessionId(DWORD processId, DWORD* sessionId);
BOOL IsWow64Process(HANDLE process, BOOL* isWow64);

// A value that stands for the caller and need not be closed.
HANDLE GetCurrentProcess();
HANDLE GetCurrentThread();
DWORD GetCurrentProcessId();
DWORD GetCurrentThreadId();

// What debuggers and `top -H` call it: the first 15 bytes. 0 or more is a success. Only for the calling
// thread.
LONG SetThreadDescription(HANDLE thread, LPCWSTR name);

BOOL OpenProcessToken(HANDLE process, DWORD access, HANDLE* token);
