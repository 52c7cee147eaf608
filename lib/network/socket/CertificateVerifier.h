#pragma once

#include <string>

using X509 = struct x509_st;

namespace boost::asio::ssl {
class verify_context;
}

namespace network {

// Tells in the log what it thinks of each certificate that a server shows, from the authority's down to its
// own, which has to be for this host.
class CertificateVerifier final {
public:
    explicit CertificateVerifier(std::string host) : _host(std::move(host)) {}

    bool operator()(bool isTrusted, boost::asio::ssl::verify_context& context) const;

private:
    std::string _host;
};

// Whom a certificate is for, on one line.
std::string SubjectOf(X509* certificate);

} // namespace network
