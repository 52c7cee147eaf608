#include "network/socket/AsyncSSLContext.h"

#include <boost/asio/ssl/context.hpp>

#include "common/logging/Logger.h"
#include "network/socket/CertificateStoreManager.h"

namespace network {
namespace {

using Context = AsyncSSLContext::Context;

std::unique_ptr<Context> makeContext() {
    common::Logger logger("CertificateStoreManager");
    try {
        auto context = std::make_unique<Context>(Context::tls);
        context->set_options(Context::no_compression | Context::no_sslv3);
        // OpenSSL reads an authority from this folder when it needs it. All of them would take 15 ms.
        SSL_CTX_set_default_verify_dir(context->native_handle());
        context->set_verify_mode(boost::asio::ssl::verify_peer);
        CertificateStoreManagerWindows().ImportCertificates(context->native_handle());
        return context;
    } catch (const std::exception& error) {
        logger.error("Making the TLS context has failed: %s", error.what());
        return nullptr;
    }
}

} // namespace

AsyncSSLContext::AsyncSSLContext() = default;

AsyncSSLContext::~AsyncSSLContext() = default;

AsyncSSLContext::Context* AsyncSSLContext::get() {
    if (!_context) _context = makeContext();
    return _context.get();
}

} // namespace network
