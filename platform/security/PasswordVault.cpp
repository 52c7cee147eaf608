#include "platform/security/PasswordVault.h"

#include <openssl/evp.h>

#include "platform/security/SecretTable.h"
#include "platform/state/Accounts.h"
#include "text/Base64.h"
#include "text/Text.h"

namespace platform {
namespace {

std::string nameOf(const std::wstring& key) {
    const auto text = text::toUtf8(key);
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    EVP_Digest(text.data(), text.size(), digest, &size, EVP_sha256(), nullptr);
    return "vault " + common::util::toHex(digest, size);
}

} // namespace

bool storeInVault(const std::wstring& key, const VaultEntry& entry) {
    // Names of domains and users never contain a line break.
    const auto text = text::toUtf8(entry.domain + L'\n' + entry.user + L'\n' + entry.password);
    return storeSecret(systemAccount().sid, nameOf(key), Bytes(text.begin(), text.end()));
}

std::optional<VaultEntry> findInVault(const std::wstring& key) {
    const auto content = findSecret(systemAccount().sid, nameOf(key));
    if (!content) return std::nullopt;
    const auto text = text::toWide(std::string(content->begin(), content->end()));
    const auto domain = text.find(L'\n');
    const auto user = text.find(L'\n', domain + 1);
    return VaultEntry{text.substr(0, domain), text.substr(domain + 1, user - domain - 1),
                      text.substr(user + 1)};
}

} // namespace platform
