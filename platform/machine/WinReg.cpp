#include "winreg.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <type_traits>

#include "aclapi.h"
#include "platform/state/Registry.h"
#include "platform/system/Identity.h"
#include "platform/system/Object.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

using namespace platform;
using database::errorCodeOf;

class OpenKey final : public Object {
public:
    OpenKey(registry::KeyId id, REGSAM access) : id(id), access(access) {}

    const registry::KeyId id;
    const REGSAM access;
};

constexpr std::size_t longestKeyName = 255;
constexpr std::size_t longestValueName = 16383;

std::wstring wide(LPCWSTR text) {
    return text ? text : L"";
}
std::wstring wide(LPCSTR text) {
    return text ? text::toWide(text) : L"";
}

std::optional<registry::KeyId> rootKey(HKEY predefined) {
    if (predefined == HKEY_LOCAL_MACHINE) return registry::localMachine;
    if (predefined == HKEY_USERS) return registry::users;
    if (predefined == HKEY_CURRENT_USER) return registry::userKey(processIdentity().sid);
    if (predefined == HKEY_CLASSES_ROOT) {
        return registry::createKey(registry::localMachine, L"SOFTWARE\\Classes")->id;
    }
    return std::nullopt;
}

// Users can change their own part of the registry. Only administrators can change the rest. A key can have an
// access list of its own.
bool isAllowed(REGSAM access, registry::KeyId key) {
    constexpr REGSAM toChange = KEY_ALL_ACCESS & ~KEY_READ;
    auto rows = database::query("SELECT access FROM registry_key WHERE id = ?", key);
    if (const auto stored = rows.next() ? rows.get<std::optional<database::Blob>>(0) : std::nullopt) {
        ACL list{};
        std::memcpy(&list, stored->data(), std::min(stored->size(), sizeof(list)));
        return (access & KEY_ALL_ACCESS & ~accessBy(list)) == 0;
    }
    if ((access & toChange) == 0) return true;
    const auto who = threadIdentity();
    return who.isAdministrator() || registry::isWithin(key, registry::userKey(who.sid));
}

void setAccess(registry::KeyId key, const ACL& access) {
    const auto list = reinterpret_cast<const BYTE*>(&access);
    database::run("UPDATE registry_key SET access = ? WHERE id = ?",
                  database::Blob(list, list + sizeof(access)), key);
}

// Calls `work` with the key, if the handle was opened with the needed rights.
template <typename Work>
LSTATUS withKey(HKEY handle, REGSAM needed, Work work) {
    return errorCodeOf([&]() -> LSTATUS {
        if (const auto root = rootKey(handle))
            return isAllowed(needed, *root) ? work(*root) : ERROR_ACCESS_DENIED;
        const auto key = objectOf<OpenKey>(handle);
        if (!key) return ERROR_INVALID_HANDLE;
        if ((key->access & needed) != needed) return ERROR_ACCESS_DENIED;
        return work(key->id);
    });
}

// The error code when something is missing in a key: another process may have deleted the key itself.
LSTATUS missingIn(registry::KeyId key, LSTATUS otherwise = ERROR_FILE_NOT_FOUND) {
    return registry::exists(key) ? otherwise : ERROR_KEY_DELETED;
}

LSTATUS openKey(HKEY from, const std::wstring& path, REGSAM access, HKEY* result) {
    if (!result) return ERROR_INVALID_PARAMETER;
    return withKey(from, 0, [&](registry::KeyId parent) -> LSTATUS {
        const auto key = registry::findKey(parent, path);
        if (!key) return missingIn(parent);
        if (!isAllowed(access, *key)) return ERROR_ACCESS_DENIED;
        *result = openHandle(std::make_shared<OpenKey>(*key, access));
        return ERROR_SUCCESS;
    });
}

// Converts data for a function that ends in A or W.
template <typename Char>
database::Blob encode(const registry::Value& value) {
    if (std::is_same_v<Char, char> || !registry::isText(value.type)) return value.data;
    const auto text = text::toWide({reinterpret_cast<const char*>(value.data.data()), value.data.size()});
    const auto bytes = reinterpret_cast<const BYTE*>(text.data());
    return {bytes, bytes + text.size() * sizeof(wchar_t)};
}

// Converts data of the caller. Wide texts are stored in UTF-8.
database::Blob decode(DWORD type, const BYTE* data, DWORD size) {
    if (!registry::isText(type)) return {data, data + size};
    std::wstring text(size / sizeof(wchar_t), L'\0');
    if (!text.empty()) std::memcpy(text.data(), data, text.size() * sizeof(wchar_t));
    const auto utf8 = text::toUtf8(text);
    return {utf8.begin(), utf8.end()};
}

template <typename Char>
LSTATUS handOut(const registry::Value& value, DWORD* type, BYTE* data, DWORD* size) {
    const auto encoded = encode<Char>(value);
    const auto needed = static_cast<DWORD>(encoded.size());
    if (type) *type = value.type;
    if (!size) return data ? ERROR_INVALID_PARAMETER : ERROR_SUCCESS;
    const auto room = *size;
    *size = needed;
    if (!data) return ERROR_SUCCESS;
    if (room < needed) return ERROR_MORE_DATA;
    if (needed > 0) std::memcpy(data, encoded.data(), needed);
    return ERROR_SUCCESS;
}

template <typename Char>
LSTATUS queryValue(HKEY handle, const Char* name, DWORD* type, BYTE* data, DWORD* size) {
    return withKey(handle, KEY_QUERY_VALUE, [&](registry::KeyId key) {
        const auto value = registry::findValue(key, wide(name));
        return value ? handOut<Char>(*value, type, data, size) : missingIn(key);
    });
}

// Writes the name without its final zero. `length` is in characters.
LSTATUS handOutName(const std::wstring& name, LPWSTR buffer, DWORD* length) {
    if (!buffer || !length) return ERROR_INVALID_PARAMETER;
    if (*length <= name.size()) return ERROR_MORE_DATA;
    std::wmemcpy(buffer, name.c_str(), name.size() + 1);
    *length = static_cast<DWORD>(name.size());
    return ERROR_SUCCESS;
}

LSTATUS deleteKey(HKEY handle, const std::wstring& path) {
    return withKey(handle, 0, [&](registry::KeyId parent) -> LSTATUS {
        database::Transaction transaction;
        const auto key = registry::findKey(parent, path);
        if (!key) return missingIn(parent);
        if (!isAllowed(DELETE, *key) || registry::subkeyAt(*key, 0)) return ERROR_ACCESS_DENIED;
        registry::deleteKey(*key);
        transaction.commit();
        return ERROR_SUCCESS;
    });
}

} // namespace

LSTATUS RegCreateKeyExW(HKEY key, LPCWSTR path, DWORD, LPWSTR, DWORD options, REGSAM access,
                        const SECURITY_ATTRIBUTES* attributes, HKEY* result, DWORD* disposition) {
    if (!path || !result) return ERROR_INVALID_PARAMETER;
    for (std::wstring_view rest = path; !rest.empty();) {
        const auto end = std::min(rest.find(L'\\'), rest.size());
        if (end > longestKeyName) return ERROR_INVALID_PARAMETER;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return withKey(key, 0, [&](registry::KeyId parent) -> LSTATUS {
        const auto existing = registry::findKey(parent, path);
        if (!isAllowed(existing ? access : KEY_WRITE, existing.value_or(parent))) return ERROR_ACCESS_DENIED;
        database::Transaction transaction;
        const auto created = registry::createKey(parent, path, (options & REG_OPTION_VOLATILE) != 0);
        if (!created) return missingIn(parent, ERROR_CHILD_MUST_BE_VOLATILE);
        if (created->isNew && attributes) setAccess(created->id, attributes->lpSecurityDescriptor->Dacl);
        transaction.commit();
        *result = openHandle(std::make_shared<OpenKey>(created->id, access));
        if (disposition) *disposition = created->isNew ? REG_CREATED_NEW_KEY : REG_OPENED_EXISTING_KEY;
        return ERROR_SUCCESS;
    });
}

LSTATUS RegOpenKeyExW(HKEY key, LPCWSTR path, DWORD, REGSAM access, HKEY* result) {
    return openKey(key, wide(path), access, result);
}

LSTATUS RegOpenKeyExA(HKEY key, LPCSTR path, DWORD, REGSAM access, HKEY* result) {
    return openKey(key, wide(path), access, result);
}

LSTATUS RegOpenCurrentUser(REGSAM access, HKEY* result) {
    if (!result) return ERROR_INVALID_PARAMETER;
    return errorCodeOf([&] {
        *result = openHandle(std::make_shared<OpenKey>(registry::userKey(threadIdentity().sid), access));
        return ERROR_SUCCESS;
    });
}

LSTATUS RegCloseKey(HKEY key) {
    const auto number = reinterpret_cast<ULONG_PTR>(key);
    if (number >= reinterpret_cast<ULONG_PTR>(HKEY_CLASSES_ROOT) &&
        number <= reinterpret_cast<ULONG_PTR>(HKEY_USERS)) {
        return ERROR_SUCCESS;
    }
    return objectOf<OpenKey>(key) && closeHandle(key) ? ERROR_SUCCESS : ERROR_INVALID_HANDLE;
}

DWORD SetSecurityInfo(HANDLE object, SE_OBJECT_TYPE type, DWORD what, PSID, PSID, ACL* access, ACL*) {
    constexpr DWORD known = DACL_SECURITY_INFORMATION | PROTECTED_DACL_SECURITY_INFORMATION;
    if (type != SE_REGISTRY_KEY || what != known || !access) return ERROR_INVALID_PARAMETER;
    return withKey(object, WRITE_DAC, [&](registry::KeyId key) {
        setAccess(key, *access);
        return missingIn(key, ERROR_SUCCESS);
    });
}

LSTATUS RegQueryValueExW(HKEY key, LPCWSTR name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
    return queryValue(key, name, type, data, size);
}

LSTATUS RegQueryValueExA(HKEY key, LPCSTR name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
    return queryValue(key, name, type, data, size);
}

LSTATUS RegSetValueExW(HKEY handle, LPCWSTR name, DWORD, DWORD type, const BYTE* data, DWORD size) {
    if ((!data && size > 0) || wide(name).size() > longestValueName) return ERROR_INVALID_PARAMETER;
    const registry::Value value{wide(name), type, decode(type, data, size)};
    return withKey(handle, KEY_SET_VALUE, [&](registry::KeyId key) {
        return registry::setValue(key, value) ? ERROR_SUCCESS : ERROR_KEY_DELETED;
    });
}

LSTATUS RegDeleteValueW(HKEY handle, LPCWSTR name) {
    return withKey(handle, KEY_SET_VALUE, [&](registry::KeyId key) {
        return registry::deleteValue(key, wide(name)) ? ERROR_SUCCESS : missingIn(key);
    });
}

LSTATUS RegDeleteKeyExA(HKEY key, LPCSTR path, REGSAM, DWORD) {
    return path ? deleteKey(key, wide(path)) : ERROR_INVALID_PARAMETER;
}

LSTATUS RegDeleteKeyExW(HKEY key, LPCWSTR path, REGSAM, DWORD) {
    return RegDeleteKeyW(key, path);
}

LSTATUS RegDeleteKeyW(HKEY key, LPCWSTR path) {
    return path ? deleteKey(key, wide(path)) : ERROR_INVALID_PARAMETER;
}

LSTATUS RegDeleteTreeA(HKEY handle, LPCSTR path) {
    constexpr auto needed = DELETE | KEY_ENUMERATE_SUB_KEYS | KEY_QUERY_VALUE;
    return withKey(handle, needed, [&](registry::KeyId parent) -> LSTATUS {
        const auto key = registry::findKey(parent, wide(path));
        if (!key) return missingIn(parent);
        *key == parent ? registry::clearKey(*key) : registry::deleteKey(*key);
        return ERROR_SUCCESS;
    });
}

LSTATUS RegEnumKeyExW(HKEY handle, DWORD index, LPWSTR name, DWORD* length, DWORD*, LPWSTR, DWORD*, void*) {
    return withKey(handle, KEY_ENUMERATE_SUB_KEYS, [&](registry::KeyId key) {
        const auto subkey = registry::subkeyAt(key, index);
        return subkey ? handOutName(*subkey, name, length) : missingIn(key, ERROR_NO_MORE_ITEMS);
    });
}

LSTATUS RegEnumValueW(HKEY handle, DWORD index, LPWSTR name, DWORD* length, DWORD*, DWORD* type, BYTE* data,
                      DWORD* size) {
    return withKey(handle, KEY_QUERY_VALUE, [&](registry::KeyId key) -> LSTATUS {
        const auto value = registry::valueAt(key, index);
        if (!value) return missingIn(key, ERROR_NO_MORE_ITEMS);
        const auto result = handOutName(value->name, name, length);
        return result == ERROR_SUCCESS ? handOut<wchar_t>(*value, type, data, size) : result;
    });
}
