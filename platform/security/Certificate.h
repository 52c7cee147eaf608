#pragma once

#include <utility>
#include <vector>

#include "wincrypt.h"

namespace platform {

// A certificate and its memory. CertFreeCertificateContext deletes it.
struct Certificate final : CERT_CONTEXT {
    explicit Certificate(std::vector<BYTE> encoded, std::size_t position = 0)
        : CERT_CONTEXT{X509_ASN_ENCODING, nullptr, 0}, position(position), _bytes(std::move(encoded)) {
        pbCertEncoded = _bytes.data();
        cbCertEncoded = static_cast<DWORD>(_bytes.size());
    }
    Certificate(const Certificate&) = delete;
    Certificate& operator=(const Certificate&) = delete;

    // The index in the certificate store.
    const std::size_t position;

private:
    std::vector<BYTE> _bytes;
};

} // namespace platform
