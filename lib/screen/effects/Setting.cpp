#include "screen/effects/Setting.h"

#include "common/RegKey.h"
#include "text/Text.h"

using common::util::RegKey;

bool CQDMSetting::Exists() const {
    RegKey user, key;
    return RegOpenCurrentUser(KEY_READ, user.receive()) == ERROR_SUCCESS &&
           RegOpenKeyExW(user.get(), _path.c_str(), 0, KEY_READ, key.receive()) == ERROR_SUCCESS;
}

std::optional<std::wstring> CQDMSetting::GetString() const {
    RegKey user, key;
    if (RegOpenCurrentUser(KEY_READ, user.receive()) != ERROR_SUCCESS ||
        RegOpenKeyExW(user.get(), _path.c_str(), 0, KEY_READ, key.receive()) != ERROR_SUCCESS) {
        return std::nullopt;
    }
    return common::util::readText(key.get(), {});
}

bool CQDMSetting::SetString(const std::wstring& text) const {
    RegKey user, key;
    return RegOpenCurrentUser(KEY_WRITE, user.receive()) == ERROR_SUCCESS &&
           RegCreateKeyExW(user.get(), _path.c_str(), 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_WRITE, nullptr,
                           key.receive(), nullptr) == ERROR_SUCCESS &&
           common::util::writeText(key.get(), {}, text) == ERROR_SUCCESS;
}

void CQDMSetting::Remove() const {
    RegKey user;
    if (RegOpenCurrentUser(KEY_ALL_ACCESS, user.receive()) != ERROR_SUCCESS) return;
    RegDeleteTreeA(user.get(), text::toUtf8(_path).c_str());
}
