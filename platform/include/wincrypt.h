#pragma once

// Certificates, and the signatures of programs.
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

// Finds the signature in a program's file. The object is the path. The message is the only supported output.
BOOL CryptQueryObject(DWORD objectType, const void* object, DWORD content, DWORD format, DWORD flags,
                      DWORD* encoding, DWORD* foundContent, DWORD* foundFormat, HCERTSTORE* store,
                      HCRYPTMSG* message, const void** context);

// Returns the signer's certificate if it fits the message. This does not check the bytes of the program, see
// wintrust.h. The caller decides which signers to trust.
BOOL CryptMsgGetAndVerifySigner(HCRYPTMSG message, DWORD storeCount, HCERTSTORE* stores, DWORD flags,
                                PCCERT_CONTEXT* signer, DWORD* signerIndex);
BOOL CryptMsgClose(HCRYPTMSG message);

BOOL CertFreeCertificateContext(PCCERT_CONTEXT context);

// The certificates that were added to the machine's store of this name. "ROOT" has the trusted authorities.
// Those of the host are not included: OpenSSL and Qt find them by themselves.
HCERTSTORE CertOpenSystemStoreA(HCRYPTPROV provider, LPCSTR name);
// Returns the next certificate and releases `previous`. Returns null at the end.
PCCERT_CONTEXT CertEnumCertificatesInStore(HCERTSTORE store, PCCERT_CONTEXT previous);
BOOL CertCloseStore(HCERTSTORE store, DWORD flags);
BOOL CertAddEncodedCertificateToSystemStoreA(LPCSTR name, const BYTE* encoded, DWORD size);
