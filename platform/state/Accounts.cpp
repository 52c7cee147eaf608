#include "platform/state/Accounts.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <algorithm>
#include <array>

#include "platform/state/Database.h"
#include "platform/state/FoldCase.h"
#include "platform/state/Settings.h"
#include "text/Random.h"
#include "text/Text.h"

namespace platform {
namespace {

constexpr auto columns = "SELECT sid, domain, name, administrator, network_only FROM account ";

Account readAccount(const database::Rows& rows) {
    const auto [sid, domain, name, administrator, networkOnly] =
        rows.values<std::wstring, std::wstring, std::wstring, bool, bool>();
    return {sid, domain, name, administrator, networkOnly};
}

constexpr std::size_t saltSize = 16;
constexpr std::size_t hashSize = 32;

std::array<std::uint8_t, hashSize> hash(std::wstring_view password, const std::uint8_t* salt) {
    constexpr int rounds = 100'000;
    const auto utf8 = text::toUtf8(password);
    std::array<std::uint8_t, hashSize> result{};
    if (PKCS5_PBKDF2_HMAC(utf8.data(), static_cast<int>(utf8.size()), salt, saltSize, rounds, EVP_sha256(),
                          hashSize, result.data()) != 1) {
        throw database::Error("no password hash", ERROR_GEN_FAILURE);
    }
    return result;
}

} // namespace

const Account& systemAccount() {
    static const auto& account = *new Account{L"S-1-5-18", L"NT AUTHORITY", L"SYSTEM", true};
    return account;
}

std::vector<Account> accounts() {
    std::vector<Account> accounts;
    auto rows = database::query(std::string(columns) + "ORDER BY folded");
    while (rows.next()) accounts.push_back(readAccount(rows));
    return accounts;
}

std::optional<Account> findAccount(std::wstring_view sid) {
    if (sid == systemAccount().sid) return systemAccount();
    auto rows = database::query(std::string(columns) + "WHERE sid = ?", sid);
    return rows.next() ? std::optional(readAccount(rows)) : std::nullopt;
}

std::optional<Account> findAccount(std::wstring_view domain, std::wstring_view name) {
    const auto wanted = foldCase(domain);
    const auto isWanted = [&](const Account& account) { return wanted == foldCase(account.domain); };
    const bool isLocal = domain.empty() || domain == L".";
    if (foldCase(name) == systemAccount().name && (isLocal || isWanted(systemAccount())))
        return systemAccount();

    auto rows = database::query(std::string(columns) + "WHERE folded = ?", foldCase(name));
    if (!rows.next()) return std::nullopt;
    auto account = readAccount(rows);
    return isLocal || isWanted(account) ? std::optional(std::move(account)) : std::nullopt;
}

Account putAccount(std::wstring_view name, bool administrator) {
    database::Transaction transaction;
    // Accounts of people have numbers from 1001 on. No account is ever deleted.
    database::run(
        "INSERT INTO account (sid, domain, name, folded, administrator)"
        " SELECT ? || '-' || (1001 + count(*)), ?, ?, ?, ? FROM account WHERE true"
        " ON CONFLICT (folded) DO UPDATE SET administrator = excluded.administrator",
        setting("computer-sid"), computerName(), name, foldCase(name), administrator);
    const auto account = findAccount(L"", name);
    transaction.commit();
    return *account;
}

void setNetworkOnly(const Account& account, bool isNetworkOnly) {
    database::run("UPDATE account SET network_only = ? WHERE sid = ?", isNetworkOnly, account.sid);
}

void setPassword(const Account& account, std::wstring_view password) {
    std::optional<database::Blob> stored;
    if (!password.empty()) {
        std::array<std::uint8_t, saltSize> salt{};
        conversion::GenerateRandomBytes(salt.data(), salt.size());
        const auto hashed = hash(password, salt.data());
        stored.emplace(saltSize + hashSize);
        std::copy(hashed.begin(), hashed.end(), std::copy(salt.begin(), salt.end(), stored->begin()));
    }
    database::run("UPDATE account SET password = ? WHERE sid = ?", stored, account.sid);
}

bool isPassword(const Account& account, std::wstring_view password) {
    auto rows = database::query("SELECT password FROM account WHERE sid = ?", account.sid);
    if (!rows.next()) return false;
    const auto stored = rows.get<std::optional<database::Blob>>(0);
    if (!stored) return password.empty();
    return stored->size() == saltSize + hashSize &&
           CRYPTO_memcmp(hash(password, stored->data()).data(), stored->data() + saltSize, hashSize) == 0;
}

} // namespace platform
