#include "system/CredentialStorage.h"

#include <cstring>

#include "common/logging/Logger.h"
#include "text/Text.h"
#include "wincred.h"
#include "windows.h"

namespace common::credentialstorage {

bool CredentialStorage::save(const std::wstring& target, const std::wstring& user,
                             const std::wstring& secret) {
    // What is stored is UTF-16 without a terminator, as on every other computer.
    auto units = text::toUtf16(secret);

    CREDENTIALW credential{};
    credential.Type = CRED_TYPE_GENERIC;
    credential.TargetName = const_cast<LPWSTR>(target.c_str());
    credential.CredentialBlobSize = static_cast<DWORD>(units.size() * sizeof(char16_t));
    credential.CredentialBlob = reinterpret_cast<BYTE*>(units.data());
    credential.Persist = CRED_PERSIST_LOCAL_MACHINE;
    credential.UserName = const_cast<LPWSTR>(user.c_str());

    Logger logger("CredentialStorage");
    if (!CredWriteW(&credential, 0)) {
        logger.error("Could not save credentials to credential storage.");
        return false;
    }
    logger.info("Successfully saved credentials into credential storage.");
    return true;
}

bool CredentialStorage::load(const std::wstring& target, std::wstring& user, std::wstring& secret) {
    CREDENTIALW* credential = nullptr;
    if (!CredReadW(target.c_str(), CRED_TYPE_GENERIC, 0, &credential)) return false;

    const bool complete =
        credential->UserName && credential->CredentialBlob && credential->CredentialBlobSize > 0;
    if (complete) {
        user = credential->UserName;
        std::u16string units(credential->CredentialBlobSize / sizeof(char16_t), u'\0');
        std::memcpy(units.data(), credential->CredentialBlob, units.size() * sizeof(char16_t));
        secret = text::fromUtf16(units);
    }
    CredFree(credential);
    return complete;
}

} // namespace common::credentialstorage
