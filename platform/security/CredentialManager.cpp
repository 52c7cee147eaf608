#include <algorithm>
#include <cstdlib>

#include "platform/security/SecretTable.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "text/Text.h"
#include "wincred.h"
#include "winerror.h"

namespace {

using namespace platform;

std::string nameOf(LPCWSTR target) {
    return "credential:" + text::toUtf8(target);
}

// The user name with a final zero, then the secret.
Bytes encode(const CREDENTIALW& credential) {
    const auto user = text::toUtf8(credential.UserName ? credential.UserName : L"");
    Bytes content(user.c_str(), user.c_str() + user.size() + 1);
    content.insert(content.end(), credential.CredentialBlob,
                   credential.CredentialBlob + credential.CredentialBlobSize);
    return content;
}

// Everything is in one block, so that one CredFree releases it.
CREDENTIALW* decode(const std::wstring& target, const Bytes& content) {
    const std::string userText(reinterpret_cast<const char*>(content.data()));
    const auto user = text::toWide(userText);
    const std::size_t blobSize = content.size() - userText.size() - 1;

    const std::size_t textSize = (target.size() + 1 + user.size() + 1) * sizeof(wchar_t);
    auto* const credential =
        static_cast<CREDENTIALW*>(std::calloc(1, sizeof(CREDENTIALW) + textSize + blobSize));
    if (!credential) return nullptr;
    credential->Type = CRED_TYPE_GENERIC;
    credential->Persist = CRED_PERSIST_LOCAL_MACHINE;
    credential->TargetName = reinterpret_cast<LPWSTR>(credential + 1);
    credential->UserName = credential->TargetName + target.size() + 1;
    credential->CredentialBlob = reinterpret_cast<BYTE*>(credential->UserName + user.size() + 1);
    credential->CredentialBlobSize = static_cast<DWORD>(blobSize);
    std::copy(target.begin(), target.end(), credential->TargetName);
    std::copy(user.begin(), user.end(), credential->UserName);
    std::copy(content.end() - static_cast<std::ptrdiff_t>(blobSize), content.end(),
              credential->CredentialBlob);
    return credential;
}

} // namespace

BOOL CredWriteW(const CREDENTIALW* credential, DWORD flags) {
    if (!credential || !credential->TargetName || credential->Type != CRED_TYPE_GENERIC ||
        credential->Persist != CRED_PERSIST_LOCAL_MACHINE || flags != 0) {
        return succeeded(ERROR_INVALID_PARAMETER);
    }
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const bool stored =
            storeSecret(threadIdentity().sid, nameOf(credential->TargetName), encode(*credential));
        return stored ? ERROR_SUCCESS : ERROR_ACCESS_DENIED;
    }));
}

BOOL CredReadW(LPCWSTR target, DWORD type, DWORD flags, CREDENTIALW** credential) {
    if (!target || !credential || type != CRED_TYPE_GENERIC || flags != 0)
        return succeeded(ERROR_INVALID_PARAMETER);
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto content = findSecret(threadIdentity().sid, nameOf(target));
        if (!content) return ERROR_NOT_FOUND;
        *credential = decode(target, *content);
        return *credential ? ERROR_SUCCESS : ERROR_NOT_ENOUGH_MEMORY;
    }));
}

void CredFree(void* credential) {
    std::free(credential);
}
