#include "network/socket/CertificateVerifier.h"

#include <boost/asio/ssl/host_name_verification.hpp>

#include "common/logging/Logger.h"

namespace network {

bool CertificateVerifier::operator()(bool isTrusted, boost::asio::ssl::verify_context& context) const {
    common::Logger logger("verbose_verification_base");
    const auto store = context.native_handle();
    const auto subject = SubjectOf(X509_STORE_CTX_get_current_cert(store));
    if (!isTrusted) {
        const int error = X509_STORE_CTX_get_error(store);
        logger.warning("Pre-verify error with %s, code %d: %s", subject.c_str(), error,
                       X509_verify_cert_error_string(error));
    }
    const bool isAccepted = boost::asio::ssl::host_name_verification(_host)(isTrusted, context);
    if (isAccepted) {
        logger.debug("Verifying %s succeeds", subject.c_str());
    } else {
        logger.warning("Verifying %s fails", subject.c_str());
        if (isTrusted) X509_STORE_CTX_set_error(store, X509_V_ERR_HOSTNAME_MISMATCH);
    }
    return isAccepted;
}

std::string SubjectOf(X509* certificate) {
    if (!certificate) return "unknown certificate";
    char line[256];
    return X509_NAME_oneline(X509_get_subject_name(certificate), line, sizeof(line)) ? line : "";
}

} // namespace network
