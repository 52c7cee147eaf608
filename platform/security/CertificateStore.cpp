#include <string>

#include "platform/security/Certificate.h"
#include "platform/security/OpenSsl.h"
#include "platform/state/Registry.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

using namespace platform;

// The content of the store when it was opened.
struct Store final : Object {
    std::vector<registry::Value> certificates;
};

// Each certificate is a registry value, named by its thumbprint.
std::wstring storeKey(LPCSTR name) {
    return L"SOFTWARE\\Microsoft\\SystemCertificates\\" + text::toWide(name) + L"\\Certificates";
}

// Empty when the bytes are no certificate.
std::wstring thumbprintOf(const BYTE* encoded, DWORD size) {
    const openssl::Certificate certificate(d2i_X509(nullptr, &encoded, size));
    BYTE digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    if (!certificate || !X509_digest(certificate.get(), EVP_sha1(), digest, &length)) return {};
    std::wstring thumbprint;
    for (unsigned i = 0; i < length; ++i) {
        for (const int digit : {digest[i] >> 4, digest[i] & 0x0F}) thumbprint += L"0123456789ABCDEF"[digit];
    }
    return thumbprint;
}

} // namespace

HCERTSTORE CertOpenSystemStoreA(HCRYPTPROV, LPCSTR name) {
    const auto store = std::make_shared<Store>();
    const auto error = database::errorCodeOf([&]() -> DWORD {
        if (const auto key = registry::findKey(registry::localMachine, storeKey(name))) {
            store->certificates = registry::values(*key);
        }
        return ERROR_SUCCESS;
    });
    return succeeded(error) ? openHandle(store) : nullptr;
}

PCCERT_CONTEXT CertEnumCertificatesInStore(HCERTSTORE handle, PCCERT_CONTEXT previous) {
    const auto position = previous ? static_cast<const Certificate*>(previous)->position + 1 : 0;
    CertFreeCertificateContext(previous);
    const auto store = objectOf<Store>(handle);
    if (!store || position >= store->certificates.size()) {
        succeeded(store ? CRYPT_E_NOT_FOUND : ERROR_INVALID_HANDLE);
        return nullptr;
    }
    return new Certificate(store->certificates[position].data, position);
}

BOOL CertCloseStore(HCERTSTORE store, DWORD) {
    return succeeded(closeHandle(store) ? ERROR_SUCCESS : ERROR_INVALID_HANDLE);
}

BOOL CertAddEncodedCertificateToSystemStoreA(LPCSTR name, const BYTE* encoded, DWORD size) {
    const auto thumbprint = thumbprintOf(encoded, size);
    if (thumbprint.empty()) return succeeded(ERROR_INVALID_PARAMETER);
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto key = registry::createKey(registry::localMachine, storeKey(name));
        const registry::Value value{thumbprint, REG_BINARY, {encoded, encoded + size}};
        return key && registry::setValue(key->id, value) ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND;
    }));
}
