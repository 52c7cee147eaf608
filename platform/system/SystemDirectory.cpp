#include <cwchar>
#include <exception>
#include <filesystem>

#include "platform/state/MachineFolder.h"
#include "platform/system/Errors.h"
#include "shlobj.h"
#include "sysinfoapi.h"
#include "text/Text.h"
#include "winbase.h"

UINT GetSystemDirectoryW(LPWSTR path, UINT size) {
    try {
        const auto folder = platform::machineFolder() / "System32";
        std::filesystem::create_directories(folder);
        const auto name = text::toWide(folder.string());
        if (name.size() >= size) return static_cast<UINT>(name.size() + 1);
        path[name.copy(path, name.size())] = L'\0';
        return static_cast<UINT>(name.size());
    } catch (const std::exception&) {
        SetLastError(ERROR_PATH_NOT_FOUND);
        return 0;
    }
}

BOOL Wow64DisableWow64FsRedirection(void**) {
    return platform::succeeded(ERROR_INVALID_FUNCTION);
}

BOOL Wow64RevertWow64FsRedirection(void*) {
    return platform::succeeded(ERROR_INVALID_FUNCTION);
}

// The system folder is inside the Windows folder, which is beside the folder of the programs.
HRESULT SHGetFolderPathW(HWND, int folder, HANDLE, DWORD, LPWSTR path) {
    const auto length = GetSystemDirectoryW(path, MAX_PATH);
    if (length == 0 || length >= MAX_PATH) return HRESULT_FROM_WIN32(ERROR_PATH_NOT_FOUND);
    if (folder == CSIDL_SYSTEM) return S_OK;
    *std::wcsrchr(path, L'/') = L'\0';
    if (folder == CSIDL_WINDOWS) return S_OK;
    const std::wstring programs = std::wstring(path) + L"/Program Files";
    std::error_code error;
    std::filesystem::create_directories(text::toUtf8(programs), error);
    if (error || programs.size() >= MAX_PATH) return HRESULT_FROM_WIN32(ERROR_PATH_NOT_FOUND);
    path[programs.copy(path, programs.size())] = L'\0';
    return S_OK;
}
