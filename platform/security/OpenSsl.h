#pragma once

#include <openssl/bio.h>
#include <openssl/cms.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>

// Owning pointers for the objects of OpenSSL.
namespace platform::openssl {

template <auto free>
struct Free {
    template <typename T>
    void operator()(T* object) const {
        free(object);
    }
};

struct FreeList {
    void operator()(STACK_OF(X509) * list) const { sk_X509_free(list); }
};

using Bio = std::unique_ptr<BIO, Free<BIO_free>>;
using Certificate = std::unique_ptr<X509, Free<X509_free>>;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, Free<EVP_CIPHER_CTX_free>>;
using Cms = std::unique_ptr<CMS_ContentInfo, Free<CMS_ContentInfo_free>>;
// Does not own the certificates in the list.
using CertificateList = std::unique_ptr<STACK_OF(X509), FreeList>;
using Key = std::unique_ptr<EVP_PKEY, Free<EVP_PKEY_free>>;

} // namespace platform::openssl
