#pragma once

#include <filesystem>
#include <string>

namespace common::util {

// The certificate whose key signed this very file, as one text. Two files carry the same text only when the
// same signer made both; an empty one, of a file that is not signed or was changed since, is equal to none.
//
// No authority vouches for the certificate, so it is compared with that of the running program.
std::string getSignCertificate(const std::filesystem::path& path);

// Whether the signer of the running program has signed this file too, as it stands. Reads both whole.
bool hasOwnSigner(const std::filesystem::path& path);

} // namespace common::util
