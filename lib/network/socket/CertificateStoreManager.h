#pragma once

#include <cstddef>

#include "common/logging/Logger.h"

using SSL_CTX = struct ssl_ctx_st;
using X509_STORE = struct x509_store_st;

namespace network {

// The certificate store manager for Windows. It adds the authorities that Windows trusts to those of OpenSSL.
class CertificateStoreManagerWindows final {
public:
    void ImportCertificates(SSL_CTX* context);

private:
    void importStore(const char* name, X509_STORE* target);
    void importCertificate(const unsigned char* encoded, std::size_t size, X509_STORE* target);

    common::Logger _logger{"CertificateStoreManager"};
};

} // namespace network
