#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <optional>

#include "platform/security/OpenSsl.h"

namespace platform {

// The signature of a program. It stands after the program's last byte, where the loader does not look:
//
//     program | CMS message, detached, over the program | its SHA-256 | its length, 8 bytes | "SIGNED-1"
//
// The message proves the signer of the program. It does not protect all of its own bytes, so the hash
// protects them from damage. This object keeps the file open, so that the verified file is the one that was
// found.
class FileSignature {
public:
    // Returns nothing when the file can't be read or has no signature.
    static std::optional<FileSignature> find(const std::filesystem::path& file);

    // Signs the file, and replaces a signature that it may have.
    static bool sign(const std::filesystem::path& file, X509* certificate, EVP_PKEY* key);

    // Returns the signer's certificate, or nothing when a byte of the program has changed. The caller decides
    // whether to trust the signer.
    openssl::Certificate verifiedSigner();
    // Returns the certificate without checking the bytes of the program.
    openssl::Certificate signer() const;
    // Whether both files are unchanged and have the same signer's key.
    bool hasSignerOf(FileSignature& other);

    // The number of bytes that the signature covers, from the beginning of the file.
    std::uint64_t programSize() const { return _programSize; }
    std::ifstream takeFile() && { return std::move(_file); }

private:
    FileSignature(std::ifstream file, std::uint64_t programSize, openssl::Cms message);

    openssl::Certificate verify(BIO* program, unsigned flags) const;

    std::ifstream _file;
    const std::uint64_t _programSize;
    openssl::Cms _message;
};

} // namespace platform
