#include "platform/state/Registry.h"

#include "platform/state/FoldCase.h"
#include "text/Text.h"

namespace platform::registry {
namespace {

// Calls `visit` with each part of the path until it returns false. Empty parts are ignored.
template <typename Visit>
void forEachPart(std::wstring_view path, Visit visit) {
    while (!path.empty()) {
        const auto end = path.find(L'\\');
        const auto part = path.substr(0, end);
        if (!part.empty() && !visit(part)) return;
        path.remove_prefix(end == path.npos ? path.size() : end + 1);
    }
}

std::optional<KeyId> findChild(KeyId parent, std::wstring_view name) {
    auto rows = database::query("SELECT id FROM registry_key WHERE parent = ? AND folded = ?", parent,
                                foldCase(name));
    return rows.next() ? std::optional(rows.get<KeyId>(0)) : std::nullopt;
}

Value readValue(const database::Rows& rows) {
    const auto [name, type, data] = rows.values<std::wstring, DWORD, database::Blob>();
    return {name, type, data};
}

} // namespace

KeyId userKey(std::wstring_view sid) {
    if (const auto key = findKey(users, sid)) return *key;
    // These keys always exist for a user. If a volatile key below them created them, they would disappear at
    // the next restart.
    createKey(users, std::wstring(sid) + L"\\Software\\Microsoft\\Windows\\CurrentVersion");
    return findKey(users, sid).value();
}

bool exists(KeyId key) {
    return database::query("SELECT 1 FROM registry_key WHERE id = ?", key).next();
}

bool isWithin(KeyId key, KeyId around) {
    return database::query(
               "WITH RECURSIVE way (id) AS (VALUES (?) UNION"
               " SELECT parent FROM registry_key JOIN way USING (id))"
               " SELECT 1 FROM way WHERE id = ?",
               key, around)
        .next();
}

std::optional<KeyId> findKey(KeyId from, std::wstring_view path) {
    std::optional<KeyId> key = from;
    forEachPart(path, [&](std::wstring_view name) {
        key = findChild(*key, name);
        return key.has_value();
    });
    if (key == from && !exists(from)) return std::nullopt;
    return key;
}

std::optional<CreatedKey> createKey(KeyId from, std::wstring_view path, bool isVolatile) {
    if (const auto key = findKey(from, path)) return CreatedKey{*key, false};

    database::Transaction transaction;
    CreatedKey created{from, false};
    bool possible = exists(from);
    forEachPart(path, [&](std::wstring_view name) {
        if (!possible) return false;
        if (const auto key = findChild(created.id, name)) {
            created.id = *key;
            return true;
        }
        auto rows = database::query("SELECT volatile FROM registry_key WHERE id = ?", created.id);
        possible = rows.next() && (isVolatile || !rows.get<bool>(0));
        if (!possible) return false;
        created.id =
            database::insert("INSERT INTO registry_key (parent, name, folded, volatile) VALUES (?, ?, ?, ?)",
                             created.id, name, foldCase(name), isVolatile);
        created.isNew = true;
        return true;
    });
    if (!possible) return std::nullopt;
    transaction.commit();
    return created;
}

void deleteKey(KeyId key) {
    database::run("DELETE FROM registry_key WHERE id = ?", key);
}

void clearKey(KeyId key) {
    database::Transaction transaction;
    database::run("DELETE FROM registry_key WHERE parent = ?", key);
    database::run("DELETE FROM registry_value WHERE key = ?", key);
    transaction.commit();
}

void deleteVolatileKeys() {
    database::run("DELETE FROM registry_key WHERE volatile");
}

std::vector<std::wstring> subkeys(KeyId key) {
    std::vector<std::wstring> names;
    auto rows = database::query("SELECT name FROM registry_key WHERE parent = ? ORDER BY folded", key);
    while (rows.next()) names.push_back(rows.get<std::wstring>(0));
    return names;
}

std::optional<std::wstring> subkeyAt(KeyId key, DWORD index) {
    auto rows = database::query(
        "SELECT name FROM registry_key WHERE parent = ? ORDER BY folded LIMIT 1 OFFSET ?", key, index);
    return rows.next() ? std::optional(rows.get<std::wstring>(0)) : std::nullopt;
}

std::vector<Value> values(KeyId key) {
    std::vector<Value> values;
    auto rows =
        database::query("SELECT name, type, data FROM registry_value WHERE key = ? ORDER BY folded", key);
    while (rows.next()) values.push_back(readValue(rows));
    return values;
}

std::optional<Value> valueAt(KeyId key, DWORD index) {
    auto rows = database::query(
        "SELECT name, type, data FROM registry_value WHERE key = ? ORDER BY folded LIMIT 1 OFFSET ?", key,
        index);
    return rows.next() ? std::optional(readValue(rows)) : std::nullopt;
}

std::optional<Value> findValue(KeyId key, std::wstring_view name) {
    auto rows = database::query("SELECT name, type, data FROM registry_value WHERE key = ? AND folded = ?",
                                key, foldCase(name));
    return rows.next() ? std::optional(readValue(rows)) : std::nullopt;
}

bool setValue(KeyId key, const Value& value) {
    return database::run(
               "INSERT INTO registry_value (key, name, folded, type, data)"
               " SELECT id, ?, ?, ?, ? FROM registry_key WHERE id = ?"
               " ON CONFLICT DO UPDATE SET type = excluded.type, data = excluded.data",
               value.name, foldCase(value.name), value.type, value.data, key) > 0;
}

bool setText(KeyId key, std::wstring_view name, std::wstring_view text) {
    const auto data = text::toUtf8(text) + '\0';
    return setValue(key, {std::wstring(name), REG_SZ, database::Blob(data.begin(), data.end())});
}

bool deleteValue(KeyId key, std::wstring_view name) {
    return database::run("DELETE FROM registry_value WHERE key = ? AND folded = ?", key, foldCase(name)) > 0;
}

} // namespace platform::registry
