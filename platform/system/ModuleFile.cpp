#include <dlfcn.h>

#include <algorithm>
#include <filesystem>

#include "libloaderapi.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"
#include "winbase.h"

DWORD GetModuleFileNameW(HMODULE module, LPWSTR path, DWORD size) {
    if (module || !path || size == 0) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    const auto file = text::toWide(platform::ownExecutable().string());
    const auto length = std::min<std::size_t>(file.size(), size - 1);
    std::copy_n(file.data(), length, path);
    path[length] = L'\0';
    if (length == file.size()) return static_cast<DWORD>(length);
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return size;
}

HMODULE LoadLibraryW(LPCWSTR path) {
    const std::filesystem::path file = text::toUtf8(path);
    void* const module = file.is_absolute() ? dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL) : nullptr;
    if (!module) SetLastError(ERROR_MOD_NOT_FOUND);
    return module;
}

BOOL FreeLibrary(HMODULE module) {
    return dlclose(module) == 0;
}

void* GetProcAddress(HMODULE module, LPCSTR name) {
    return dlsym(module, name);
}
