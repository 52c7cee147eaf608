#pragma once

#include <cstdint>

namespace SslError {

// What is wrong with a server's certificate, by Qt's numbers: 0 to 36. Only those that are used by name have
// one here.
enum class ErrorCode : std::int32_t {
    Unspecified = -1,
    NoError = 0,
    UnableToGetIssuerCertificate = 1,
    HostNameMismatch = 22,
    OcspStatusUnknown = 36,
};

} // namespace SslError
