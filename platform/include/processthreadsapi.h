#pragma once

// Starting, finding and ending processes.
// Real, on /proc and posix_spawn. Every call sees only the processes of this simulated machine, and none that
// the host needs. A started program shares the standard streams and no other descriptor.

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

// The exit code of a process that still runs.
constexpr DWORD STILL_ACTIVE = 259;
// The exit code after an invalid memory access.
constexpr DWORD EXCEPTION_ACCESS_VIOLATION = 0xC0000005;

BOOL CreateProcessW(LPCWSTR application, LPWSTR commandLine, SECURITY_ATTRIBUTES* process,
                    SECURITY_ATTRIBUTES* thread, BOOL inheritHandles, DWORD flags, void* environment,
                    LPCWSTR currentDirectory, STARTUPINFOW* startup, PROCESS_INFORMATION* information);
BOOL CreateProcessAsUserW(HANDLE token, LPCWSTR application, LPWSTR commandLine, SECURITY_ATTRIBUTES* process,
                          SECURITY_ATTRIBUTES* thread, BOOL inheritHandles, DWORD flags, void* environment,
                          LPCWSTR currentDirectory, STARTUPINFOW* startup, PROCESS_INFORMATION* information);

// A process that has ended can still be opened to read its exit code.
HANDLE OpenProcess(DWORD access, BOOL inheritHandle, DWORD processId);
BOOL TerminateProcess(HANDLE process, UINT exitCode);
BOOL GetExitCodeProcess(HANDLE process, DWORD* exitCode);
DWORD GetProcessId(HANDLE process);
BOOL ProcessIdToSessionId(DWORD processId, DWORD* sessionId);
BOOL IsWow64Process(HANDLE process, BOOL* isWow64);

// Returns a constant that stands for the caller. It need not be closed.
HANDLE GetCurrentProcess();
HANDLE GetCurrentThread();
DWORD GetCurrentProcessId();
DWORD GetCurrentThreadId();

// Sets the name that debuggers and `top -H` show: its first 15 bytes. Only works for the calling thread. A
// result of 0 or more means success.
LONG SetThreadDescription(HANDLE thread, LPCWSTR name);

BOOL OpenProcessToken(HANDLE process, DWORD access, HANDLE* token);
