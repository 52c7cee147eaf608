#include "session/PasswordPrivacy.h"

#include <algorithm>

#include "common/Folders.h"
#include "system/ProgramStart.h"

namespace solvane::service {
namespace {

constexpr int missing = -1;

// Null when the library or the function is missing. Once loaded, the library stays.
template <typename Function>
Function* find(const char* name) {
    static const auto module =
        common::util::loadModule(common::util::getModuleDirectory() / "PasswordPrivacyDll.dll");
    return module ? reinterpret_cast<Function*>(GetProcAddress(module, name)) : nullptr;
}

} // namespace

int PasswordPrivacy::checkCredentialProviderState() const {
    auto* const check = find<VdkCheckCredentialProviderState>("vdkCheckCredentialProviderState");
    return check ? check() : missing;
}

bool PasswordPrivacy::retrieveUserCredentials(const EncryptedString& key, SignIn& credentials) const {
    auto* const retrieve = find<VdkRetrieveUserCredentials>("vdkRetrieveUserCredentials");
    auto plainKey = key.decrypt();
    VdkBuffer domain{}, user{}, password{};
    const int capacity = retrieve ? retrieve(plainKey.c_str(), &domain, &user, &password) : missing;
    int result = missing;
    if (capacity >= 1) {
        const auto room = [capacity](std::wstring& text) {
            text.resize(static_cast<std::size_t>(capacity));
            return VdkBuffer{text.data(), capacity};
        };
        domain = room(credentials.domain);
        user = room(credentials.user);
        password = room(credentials.password);
        result = retrieve(plainKey.c_str(), &domain, &user, &password);
        for (auto* const text : {&credentials.domain, &credentials.user, &credentials.password})
            text->resize(std::min(text->find(L'\0'), text->size()));
    }
    wipe(plainKey);
    if (capacity < 1)
        _logger.error("Cannot get size for credentials, error code %d", capacity);
    else if (result != 0)
        _logger.error("Cannot retrieve credentials, error code %d", result);
    return result == 0;
}

bool PasswordPrivacy::logonUser(const SignIn& credentials) const {
    constexpr int untrusted = -2;
    auto* const logon = find<VdkLogonUser>("vdkLogonUser");
    const int result =
        logon ? logon(credentials.domain.c_str(), credentials.user.c_str(), credentials.password.c_str())
              : missing;
    if (result == 0) {
        _logger.info("V4 auto login succeeded");
    } else if (result == untrusted) {
        _logger.error("V4 auto login aborted, signature check failed");
    } else {
        _logger.error("V4 auto login failed, unexpected error occurred with error code: %d", result);
    }
    return result == 0;
}

} // namespace solvane::service
