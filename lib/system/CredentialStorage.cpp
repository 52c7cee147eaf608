#include "system/CredentialStorage.h"

#include <cstring>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/params/JsonFileParams.h"
#include "system/SafeStoreWin.h"
#include "text/Text.h"
#include "wincred.h"
#include "windows.h"

namespace common::credentialstorage {
namespace {

// False while the service acts as a user.
bool isService() {
    SID system{};
    DWORD size = sizeof(system);
    BOOL isMember = FALSE;
    return CreateWellKnownSid(WinLocalSystemSid, nullptr, &system, &size) &&
           CheckTokenMembership(nullptr, &system, &isMember) && isMember;
}

// Only the system account can read it.
class ServiceFile {
public:
    bool save(const std::wstring& target, const std::wstring& user, const std::wstring& secret) {
        return _content.setValue(text::toUtf8(target), text::toUtf8(user + L'\n' + secret));
    }
    bool load(const std::wstring& target, std::wstring& user, std::wstring& secret) const {
        const auto both = text::toWide(_content.getValue(text::toUtf8(target)));
        const auto end = both.find(L'\n');
        if (end >= both.size() - 1) return false;
        user = both.substr(0, end);
        secret = both.substr(end + 1);
        return true;
    }

private:
    JsonFileParams _file{util::getServiceFolder() / "credentials.json", IParams::AccessLevel::ReadWrite};
    SafeStoreWin _content{_file, {}, "credentials"};
};

bool write(const std::wstring& target, const std::wstring& user, const std::wstring& secret) {
    // What is stored is UTF-16 without a terminator, as on every other computer.
    auto units = text::toUtf16(secret);

    CREDENTIALW credential{};
    credential.Type = CRED_TYPE_GENERIC;
    credential.TargetName = const_cast<LPWSTR>(target.c_str());
    credential.CredentialBlobSize = static_cast<DWORD>(units.size() * sizeof(char16_t));
    credential.CredentialBlob = reinterpret_cast<BYTE*>(units.data());
    credential.Persist = CRED_PERSIST_LOCAL_MACHINE;
    credential.UserName = const_cast<LPWSTR>(user.c_str());
    return CredWriteW(&credential, 0);
}

} // namespace

bool CredentialStorage::save(const std::wstring& target, const std::wstring& user,
                             const std::wstring& secret) {
    Logger logger("CredentialStorage");
    // Windows refuses longer texts. And a file that is too long can't be read, so that all entries would be
    // lost.
    constexpr std::size_t longestTarget = 1000, longestUser = 513, longestSecret = 1280;
    const bool isTooLong =
        target.size() > longestTarget || user.size() > longestUser || secret.size() > longestSecret;
    if (isTooLong ||
        !(isService() ? ServiceFile().save(target, user, secret) : write(target, user, secret))) {
        logger.error("Could not save credentials to credential storage.");
        return false;
    }
    logger.info("Successfully saved credentials into credential storage.");
    return true;
}

bool CredentialStorage::load(const std::wstring& target, std::wstring& user, std::wstring& secret) {
    // An earlier version of the service has used the credential manager, too.
    if (isService() && ServiceFile().load(target, user, secret)) return true;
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
