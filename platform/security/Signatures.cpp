#include <algorithm>

#include "platform/security/Certificate.h"
#include "platform/security/FileSignature.h"
#include "platform/security/OwnSignature.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "text/Text.h"
#include "wincrypt.h"
#include "winerror.h"
#include "wintrust.h"

namespace {

using namespace platform;

struct Message final : Object {
    explicit Message(FileSignature found) : signature(std::move(found)) {}
    FileSignature signature;
};

std::vector<BYTE> encode(X509* certificate) {
    std::vector<BYTE> encoded(static_cast<std::size_t>(std::max(0, i2d_X509(certificate, nullptr))));
    auto* end = encoded.data();
    if (!encoded.empty()) i2d_X509(certificate, &end);
    return encoded;
}

} // namespace

BOOL CryptQueryObject(DWORD objectType, const void* object, DWORD content, DWORD format, DWORD, DWORD*,
                      DWORD*, DWORD*, HCERTSTORE*, HCRYPTMSG* message, const void**) {
    if (objectType != CERT_QUERY_OBJECT_FILE || content != CERT_QUERY_CONTENT_FLAG_PKCS7_SIGNED_EMBED ||
        format != CERT_QUERY_FORMAT_FLAG_BINARY || !object || !message) {
        return succeeded(ERROR_INVALID_PARAMETER);
    }
    auto signature = findSignature(text::toUtf8(static_cast<LPCWSTR>(object)));
    if (!signature) return succeeded(CRYPT_E_NO_MATCH);
    *message = openHandle(std::make_shared<Message>(std::move(*signature)));
    return TRUE;
}

BOOL CryptMsgGetAndVerifySigner(HCRYPTMSG message, DWORD, HCERTSTORE*, DWORD, PCCERT_CONTEXT* signer,
                                DWORD*) {
    const auto opened = objectOf<Message>(message);
    if (!opened || !signer) return succeeded(ERROR_INVALID_PARAMETER);
    const auto certificate = opened->signature.signer();
    if (!certificate) return succeeded(CRYPT_E_NO_SIGNER);
    *signer = new Certificate(encode(certificate.get()));
    return TRUE;
}

LONG WinVerifyTrust(HWND, GUID* action, void* data) {
    const auto* const wanted = static_cast<const WINTRUST_DATA*>(data);
    if (!action || !wanted || wanted->dwUnionChoice != WTD_CHOICE_FILE ||
        wanted->dwProvFlags != WTD_HASH_ONLY_FLAG)
        return ERROR_INVALID_PARAMETER;
    auto signature = findSignature(text::toUtf8(wanted->pFile->pcwszFilePath));
    if (!signature) return TRUST_E_NOSIGNATURE;
    return signature->verifiedSigner() ? ERROR_SUCCESS : TRUST_E_BAD_DIGEST;
}

BOOL CryptMsgClose(HCRYPTMSG message) {
    if (message) closeHandle(message);
    return TRUE;
}

BOOL CertFreeCertificateContext(PCCERT_CONTEXT context) {
    delete static_cast<const Certificate*>(context);
    return TRUE;
}
