#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <fstream>
#include <string>

#include "objbase.h"
#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "shlobj.h"
#include "text/Text.h"
#include "userenv.h"
#include "winbase.h"

namespace {

using namespace platform;

std::optional<Identity> identityOf(HANDLE handle) {
    if (!handle) return threadIdentity();
    const auto token = objectOf<Token>(handle);
    return token ? std::optional(token->identity) : std::nullopt;
}

// The host's environment at the start of this process, without later changes.
std::wstring hostEnvironment() {
    std::ifstream file("/proc/self/environ", std::ios::binary);
    std::wstring block;
    for (std::string entry; std::getline(file, entry, '\0');) {
        if (entry.rfind("USERNAME=", 0) == 0 || entry.rfind("USERDOMAIN=", 0) == 0 || entry.empty()) continue;
        block += text::toWide(entry) + L'\0';
    }
    return block;
}

wchar_t* copy(const std::wstring& text) {
    const auto size = (text.size() + 1) * sizeof(wchar_t);
    void* const block = std::malloc(size);
    return block ? static_cast<wchar_t*>(std::memcpy(block, text.c_str(), size)) : nullptr;
}

} // namespace

BOOL CreateEnvironmentBlock(void** environment, HANDLE token, BOOL) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto identity = identityOf(token);
        const auto user = identity ? findAccount(identity->sid) : std::nullopt;
        if (!user) return ERROR_INVALID_HANDLE;
        *environment = copy(hostEnvironment() + L"USERDOMAIN=" + user->domain + L'\0' + L"USERNAME=" +
                            user->name + L'\0');
        return *environment ? ERROR_SUCCESS : ERROR_NOT_ENOUGH_MEMORY;
    }));
}

BOOL DestroyEnvironmentBlock(void* environment) {
    std::free(environment);
    return TRUE;
}

BOOL GetProfilesDirectoryW(LPWSTR path, DWORD* size) {
    const auto folder = text::toWide((machineFolder() / "users").native());
    const auto length = static_cast<DWORD>(folder.size() + 1);
    const bool isEnough = length <= *size;
    if (isEnough) std::wmemcpy(path, folder.c_str(), length);
    *size = length;
    return succeeded(isEnough ? ERROR_SUCCESS : ERROR_INSUFFICIENT_BUFFER);
}

BOOL SHGetSpecialFolderPathW(HWND, LPWSTR path, int folder, BOOL) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto user = findAccount(threadIdentity().sid);
        if (!user) return ERROR_INVALID_HANDLE;
        if (folder != CSIDL_LOCAL_APPDATA) return ERROR_FILE_NOT_FOUND;
        const auto folder = machineFolder() / "users" / text::toUtf8(user->name) / "AppData/Local";
        std::error_code error;
        std::filesystem::create_directories(folder, error);
        if (error) return errorFromErrno(error.value());
        const auto data = text::toWide(std::filesystem::absolute(folder).native());
        if (data.size() >= MAX_PATH) return ERROR_FILENAME_EXCED_RANGE;
        std::wmemcpy(path, data.c_str(), data.size() + 1);
        return ERROR_SUCCESS;
    }));
}
