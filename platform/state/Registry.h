#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/state/Database.h"
#include "winreg.h"

// The registry in the machine's database. The functions of winreg.h use it, and so do the tools that show the
// machine. All functions may throw database::Error.
namespace platform::registry {

using KeyId = std::int64_t;

struct Value {
    std::wstring name;
    DWORD type;
    // Texts are stored in UTF-8, with the final zeros that the writer has added.
    database::Blob data;
};

constexpr bool isText(DWORD type) {
    return type == REG_SZ || type == REG_EXPAND_SZ || type == REG_MULTI_SZ;
}

// These two keys always exist, see Schema.cpp. All other roots are below them.
constexpr KeyId localMachine = 1;
constexpr KeyId users = 2;
// The key behind HKEY_CURRENT_USER for the account with this identifier.
KeyId userKey(std::wstring_view sid);

bool exists(KeyId key);
// Also true for the key itself.
bool isWithin(KeyId key, KeyId around);
// Backslashes separate the parts of a path. The empty path means `from`.
std::optional<KeyId> findKey(KeyId from, std::wstring_view path);

struct CreatedKey {
    KeyId id;
    bool isNew;
};
// Returns nothing when a normal key would be below a volatile one, or when `from` does not exist.
std::optional<CreatedKey> createKey(KeyId from, std::wstring_view path, bool isVolatile = false);

// Deletes the key and everything below it.
void deleteKey(KeyId key);
// Deletes everything in the key.
void clearKey(KeyId key);
// Called at a restart.
void deleteVolatileKeys();

// Sorted by name.
std::vector<std::wstring> subkeys(KeyId key);
std::optional<std::wstring> subkeyAt(KeyId key, DWORD index);

std::vector<Value> values(KeyId key);
std::optional<Value> valueAt(KeyId key, DWORD index);
std::optional<Value> findValue(KeyId key, std::wstring_view name);
// Returns false when the key does not exist.
bool setValue(KeyId key, const Value& value);
bool setText(KeyId key, std::wstring_view name, std::wstring_view text);
bool deleteValue(KeyId key, std::wstring_view name);

} // namespace platform::registry
