#include "network/socket/CertificateStoreManager.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include <ctime>
#include <memory>

#include "network/socket/CertificateVerifier.h"
#include "wincrypt.h"

namespace network {

void CertificateStoreManagerWindows::ImportCertificates(SSL_CTX* context) {
    _logger.debug("Importing certificates");
    for (const auto* name : {"ROOT", "CA", "SPC"}) importStore(name, SSL_CTX_get_cert_store(context));
}

void CertificateStoreManagerWindows::importStore(const char* name, X509_STORE* target) {
    _logger.debug("Importing certificates from store '%s'", name);
    const auto store = CertOpenSystemStoreA(0, name);
    if (!store) return _logger.warning("Creating Windows Certificate store has failed.");
    for (PCCERT_CONTEXT each = nullptr; (each = CertEnumCertificatesInStore(store, each));) {
        if (each->dwCertEncodingType & X509_ASN_ENCODING)
            importCertificate(each->pbCertEncoded, each->cbCertEncoded, target);
    }
    CertCloseStore(store, 0);
    _logger.debug("Importing '%s' has finished.", name);
}

void CertificateStoreManagerWindows::importCertificate(const unsigned char* encoded, std::size_t size,
                                                       X509_STORE* target) {
    const std::unique_ptr<X509, void (*)(X509*)> certificate(
        d2i_X509(nullptr, &encoded, static_cast<long>(size)), X509_free);
    if (!certificate)
        return _logger.warning("OpenSSL error %lu when parsing certificate", ERR_peek_last_error());
    const auto subject = SubjectOf(certificate.get());
    auto now = std::time(nullptr);
    if (X509_cmp_time(X509_get0_notBefore(certificate.get()), &now) != -1)
        return _logger.trace("Certificate not yet valid: %s", subject.c_str());
    if (X509_cmp_time(X509_get0_notAfter(certificate.get()), &now) != 1)
        return _logger.trace("Certificate already expired: %s", subject.c_str());
    if (X509_STORE_add_cert(target, certificate.get()) != 1) {
        return _logger.warning("OpenSSL error %lu when importing certificate: %s", ERR_peek_last_error(),
                               subject.c_str());
    }
    _logger.trace("Certificate imported: %s", subject.c_str());
}

} // namespace network
