#include "system/SignCertificate.h"

#include <memory>
#include <mutex>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "text/Base64.h"
#include "text/Text.h"
#include "wincrypt.h"
#include "windows.h"
#include "wintrust.h"

namespace common::util {

namespace {

// A signature counts only for the file that it was made for.
bool isAsSigned(const std::wstring& path) {
    WINTRUST_FILE_INFO file{sizeof(file), path.c_str(), nullptr, nullptr};
    WINTRUST_DATA data{};
    data.cbStruct = sizeof(data);
    data.dwUIChoice = WTD_UI_NONE;
    data.dwUnionChoice = WTD_CHOICE_FILE;
    data.pFile = &file;
    data.dwProvFlags = WTD_HASH_ONLY_FLAG;
    auto action = WINTRUST_ACTION_GENERIC_VERIFY_V2;
    return WinVerifyTrust(nullptr, &action, &data) == ERROR_SUCCESS;
}

// An update may have replaced the running program's file by now.
std::string ownCertificate() {
    static std::mutex mutex;
    static std::string own;
    const std::lock_guard lock(mutex);
    if (own.empty()) own = getSignCertificate(getModulePath());
    return own;
}

} // namespace

std::string getSignCertificate(const std::filesystem::path& path) {
    Logger logger("getSignCertificate");

    if (!isAsSigned(text::toWide(path.string()))) {
        logger.error("This is not as anybody has signed it: %s", path.c_str());
        return {};
    }
    HCRYPTMSG opened = nullptr;
    if (!CryptQueryObject(CERT_QUERY_OBJECT_FILE, text::toWide(path.string()).c_str(),
                          CERT_QUERY_CONTENT_FLAG_PKCS7_SIGNED_EMBED, CERT_QUERY_FORMAT_FLAG_BINARY, 0,
                          nullptr, nullptr, nullptr, nullptr, &opened, nullptr)) {
        logger.error("CryptQueryObject failed with 0x%x", GetLastError());
        return {};
    }
    const std::unique_ptr<void, decltype(&CryptMsgClose)> message(opened, CryptMsgClose);

    PCCERT_CONTEXT found = nullptr;
    if (!CryptMsgGetAndVerifySigner(message.get(), 0, nullptr, 0, &found, nullptr)) {
        logger.error("CryptMsgGetAndVerifySigner failed with 0x%x", GetLastError());
        return {};
    }
    const std::unique_ptr<const CERT_CONTEXT, decltype(&CertFreeCertificateContext)> signer(
        found, CertFreeCertificateContext);
    // The whole certificate: anybody can make one with the same serial number.
    return base64Encode(signer->pbCertEncoded, signer->cbCertEncoded);
}

bool hasOwnSigner(const std::filesystem::path& path) {
    const auto own = ownCertificate();
    return !own.empty() && own == getSignCertificate(path);
}

} // namespace common::util
