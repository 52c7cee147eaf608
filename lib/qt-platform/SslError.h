#pragma once

#include <cstdint>

namespace SslError {

// Certificate errors with Qt's numbers, from 0 to 36. Only the ones that are used by name are listed.
enum class ErrorCode : std::int32_t {
    Unspecified = -1,
    NoError = 0,
    UnableToGetIssuerCertificate = 1,
    HostNameMismatch = 22,
    OcspStatusUnknown = 36,
};

} // namespace SslError
