#include "platform/security/SecretTable.h"

#include "platform/state/Database.h"

namespace platform {

bool storeSecret(const std::wstring& sid, const std::string& name, const Bytes& content) {
    const auto sealed = seal(sid, name, content);
    if (!sealed) return false;
    database::run("REPLACE INTO secret (account, name, sealed) VALUES (?, ?, ?)", sid, name, *sealed);
    return true;
}

std::optional<Bytes> findSecret(const std::wstring& sid, const std::string& name) {
    auto rows = database::query("SELECT name, sealed FROM secret WHERE account = ? AND name = ?", sid, name);
    if (!rows.next()) return std::nullopt;
    // The content was encrypted with the name in its original upper and lower case.
    const auto [writtenName, sealed] = rows.values<std::string, Bytes>();
    return unseal(sid, writtenName, sealed);
}

bool deleteSecret(const std::wstring& sid, const std::string& name) {
    return database::run("DELETE FROM secret WHERE account = ? AND name = ?", sid, name) > 0;
}

} // namespace platform
