#pragma once

#include <string>

using X509 = struct x509_st;

namespace boost::asio::ssl {
class verify_context;
}

namespace network {

// Checks each certificate that a server shows, and logs the result. The server's own certificate must be for
// this host.
class CertificateVerifier final {
public:
    explicit CertificateVerifier(std::string host) : _host(std::move(host)) {}

    bool operator()(bool isTrusted, boost::asio::ssl::verify_context& context) const;

private:
    std::string _host;
};

// The subject of a certificate, on one line.
std::string SubjectOf(X509* certificate);

} // namespace network
