#pragma once

#include <string>

namespace common::util {

// Names the certificate whose key signed this very file: two files have the same text only when the same
// signer made both. Empty when the file has no signature, or has been changed since it was signed; an empty
// text equals nothing.
std::string getSignCertificate(const std::wstring& path);

} // namespace common::util
