#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/state/Database.h"
#include "winreg.h"

// The registry as it lies in the machine's database. The functions of winreg.h stand on it, and so does what
// looks at the machine from outside. Everything here may throw database::Error.
namespace platform::registry {

using KeyId = std::int64_t;

struct Value {
    std::wstring name;
    DWORD type;
    // Texts are in UTF-8, with whatever closing zeros their writer gave them.
    database::Blob data;
};

constexpr bool isText(DWORD type) {
    return type == REG_SZ || type == REG_EXPAND_SZ || type == REG_MULTI_SZ;
}

// Every machine is born with these two, see Schema.cpp; the other roots lie below them.
constexpr KeyId localMachine = 1;
constexpr KeyId users = 2;
// Where HKEY_CURRENT_USER leads for the account with this identifier.
KeyId userKey(std::wstring_view sid);

bool exists(KeyId key);
// Also the key itself.
bool isWithin(KeyId key, KeyId around);
// Parts of a path are separated by backslashes; the empty path is `from` itself.
std::optional<KeyId> findKey(KeyId from, std::wstring_view path);

struct CreatedKey {
    KeyId id;
    bool isNew;
};
// Nothing when a lasting key would stand below one that goes with the next restart, or `from` is gone.
std::optional<CreatedKey> createKey(KeyId from, std::wstring_view path, bool isVolatile = false);

// With all below it.
void deleteKey(KeyId key);
// All that is in the key.
void clearKey(KeyId key);
// What a restart does.
void deleteVolatileKeys();

// In the order of their names.
std::vector<std::wstring> subkeys(KeyId key);
std::optional<std::wstring> subkeyAt(KeyId key, DWORD index);

std::vector<Value> values(KeyId key);
std::optional<Value> valueAt(KeyId key, DWORD index);
std::optional<Value> findValue(KeyId key, std::wstring_view name);
// False when the key is gone.
bool setValue(KeyId key, const Value& value);
bool setText(KeyId key, std::wstring_view name, std::wstring_view text);
bool deleteValue(KeyId key, std::wstring_view name);

} // namespace platform::registry
