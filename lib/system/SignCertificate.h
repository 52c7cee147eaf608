#pragma once

#include <filesystem>
#include <string>

namespace common::util {

// The certificate of a file's signer, as text. Equal texts mean the same signer. Empty when the file is not
// signed, or was changed since.
//
// No authority has signed the certificate, so it is compared with that of the running program.
std::string getSignCertificate(const std::filesystem::path& path);

// Whether the file has the signer of the running program, and is unchanged. Reads both files whole.
bool hasOwnSigner(const std::filesystem::path& path);

} // namespace common::util
