#pragma once

// Certificates, and the signatures that programs carry.
// Real, on OpenSSL; the stores are simulated.

#include "dpapi.h"
#include "windef.h"

struct CERT_CONTEXT {
    DWORD dwCertEncodingType;
    BYTE* pbCertEncoded;
    DWORD cbCertEncoded;
};
using PCCERT_CONTEXT = const CERT_CONTEXT*;
using HCERTSTORE = void*;
using HCRYPTMSG = void*;
using HCRYPTPROV = ULONG_PTR;

constexpr DWORD X509_ASN_ENCODING = 0x00000001;

constexpr DWORD CERT_QUERY_OBJECT_FILE = 1;
constexpr DWORD CERT_QUERY_CONTENT_FLAG_PKCS7_SIGNED_EMBED = 1 << 10;
constexpr DWORD CERT_QUERY_FORMAT_FLAG_BINARY = 1 << 1;

constexpr DWORD CRYPT_E_NOT_FOUND = 0x80092004;
constexpr DWORD CRYPT_E_NO_MATCH = 0x80092009;
constexpr DWORD CRYPT_E_NO_SIGNER = 0x8009200E;

// Finds the signature in a program's file: the object is its path, and the message the only output that can
// be had.
BOOL CryptQueryObject(DWORD objectType, const void* object, DWORD content, DWORD format, DWORD flags,
                      DWORD* encoding, DWORD* foundContent, DWORD* foundFormat, HCERTSTORE* store,
                      HCRYPTMSG* message, const void** context);

// Gives the signer's certificate when the message is theirs. It tells what the program's bytes should be, and
// nobody looks at them here: see wintrust.h. Whom to trust is for the caller to decide.
BOOL CryptMsgGetAndVerifySigner(HCRYPTMSG message, DWORD storeCount, HCERTSTORE* stores, DWORD flags,
                                PCCERT_CONTEXT* signer, DWORD* signerIndex);
BOOL CryptMsgClose(HCRYPTMSG message);

BOOL CertFreeCertificateContext(PCCERT_CONTEXT context);

// The certificates that were added to the machine's store of that name; "ROOT" holds the authorities to
// trust. Those of the computer itself are not in it: OpenSSL and Qt find them where Linux keeps them.
HCERTSTORE CertOpenSystemStoreA(HCRYPTPROV provider, LPCSTR name);
// The one after `previous`, which is released; null at the end.
PCCERT_CONTEXT CertEnumCertificatesInStore(HCERTSTORE store, PCCERT_CONTEXT previous);
BOOL CertCloseStore(HCERTSTORE store, DWORD flags);
BOOL CertAddEncodedCertificateToSystemStoreA(LPCSTR name, const BYTE* encoded, DWORD size);
