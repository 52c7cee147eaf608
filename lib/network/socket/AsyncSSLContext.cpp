#include "network/socket/AsyncSSLContext.h"

#include <openssl/x509.h>
#include <boost/asio/post.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/steady_timer.hpp>

#include "common/logging/Logger.h"
#include "network/AsyncService.h"
#include "network/socket/CertificateStoreManager.h"

namespace network {
namespace {

using Context = AsyncSSLContext::Context;

std::unique_ptr<Context> makeContext() {
    common::Logger logger("CertificateStoreManager");
    try {
        auto context = std::make_unique<Context>(Context::tls);
        context->set_options(Context::no_compression | Context::no_sslv3);
        // Without the computer's own authorities, those of the machine are left. They are found by their
        // place, and by no variable: others may have set that.
        boost::system::error_code ignored;
        context->load_verify_file(X509_get_default_cert_file(), ignored);
        context->add_verify_path(X509_get_default_cert_dir(), ignored);
        context->set_verify_mode(boost::asio::ssl::verify_peer);
        CertificateStoreManagerWindows().ImportCertificates(context->native_handle());
        return context;
    } catch (const std::exception& error) {
        logger.error("Making the TLS context has failed: %s", error.what());
        return nullptr;
    }
}

} // namespace

struct AsyncSSLContext::State {
    explicit State(boost::asio::io_context& loop)
        : ready(loop, boost::asio::steady_timer::time_point::max()) {}

    // Whoever waits for the context waits for this, which is cancelled when it is there.
    boost::asio::steady_timer ready;
    bool isReady = false;
    std::unique_ptr<Context> context;
};

AsyncSSLContext::AsyncSSLContext(std::shared_ptr<AsyncService> service)
    : _service(std::move(service)), _state(std::make_shared<State>(_service->IoContext())) {}

AsyncSSLContext::~AsyncSSLContext() {
    if (_maker.joinable()) _maker.join();
}

void AsyncSSLContext::get(std::function<void(Context*)> done) {
    if (_state->isReady) return done(_state->context.get());
    _state->ready.async_wait([state = _state, done = std::move(done)](const boost::system::error_code&) {
        done(state->context.get());
    });
    if (_maker.joinable()) return;
    _maker = std::thread([state = _state, &loop = _service->IoContext()] {
        state->context = makeContext();
        boost::asio::post(loop, [state] {
            state->isReady = true;
            state->ready.cancel();
        });
    });
}

} // namespace network
