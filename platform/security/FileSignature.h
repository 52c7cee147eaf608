#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <optional>

#include "platform/security/OpenSsl.h"

namespace platform {

// The signature that a program carries behind its last byte, where the loader does not look:
//
//     program | CMS message, detached, over the program | its SHA-256 | its length, 8 bytes | "SIGNED-1"
//
// The message proves who signed the program. Not all of its own bytes are covered by that; the hash is there
// so that damage to them does not pass either. Keeps the file open, so that what is verified is what was
// found.
class FileSignature {
public:
    // Nothing when the file cannot be read or is not signed.
    static std::optional<FileSignature> find(const std::filesystem::path& file);

    // Signs the file as it stands, in place of a signature that it may have.
    static bool sign(const std::filesystem::path& file, X509* certificate, EVP_PKEY* key);

    // The certificate whose key signed the program; nothing when a byte has changed since. Whether this
    // signer is one to trust is for the caller to know.
    openssl::Certificate verifiedSigner();
    // The same for a program of which nobody has looked at a byte.
    openssl::Certificate signer() const;
    // Whether one key has signed both, as they stand.
    bool hasSignerOf(FileSignature& other);

    // What has been verified: the first bytes of this file, as many as the signature covers.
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
