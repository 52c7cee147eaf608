#include "Settings.h"

#include <chrono>
#include <stdexcept>

#include <boost/asio/steady_timer.hpp>

#include "common/AllowedHosts.h"
#include "common/tasks/AsioMainLoop.h"
#include "network/EventLoopEnvironment.h"
#include "network/INetworkFactory.h"
#include "network/URL.h"
#include "network/http/IHTTPConnection.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"
#include "system/CredentialStorage.h"

namespace package {
namespace {

using network::HTTPStatusCode;

struct Answer {
    HTTPStatusCode status = HTTPStatusCode::ConnectionUnavailable;
    std::string text;
};

Answer fetch(const std::string& url) {
    common::credentialstorage::CredentialStorage credentials;
    extension::EventLoopEnvironment environment;
    environment.networkFactory()->GetNetworkConnectivity()->SetProxyPasswords(
        std::make_shared<network::ProxyPasswords>(&credentials));
    const auto service = environment.asyncService();
    common::AsioMainLoop loop{{service, &service->IoContext()}};
    Answer answer;
    environment.networkFactory()->GetHTTPConnection()->Submit(
        url, [&](HTTPStatusCode status, std::unique_ptr<network::IHTTPResponse> response) {
            answer.status = status;
            if (response) {
                const auto body = response->TakeBody();
                answer.text.assign(body.begin(), body.end());
            }
            loop.stop();
        });
    // The user must not be surprised by an agent that is installed much later.
    boost::asio::steady_timer limit(service->IoContext(), std::chrono::minutes(1));
    limit.async_wait([&](const auto& error) {
        if (!error) loop.stop();
    });
    loop.run();
    return answer;
}

} // namespace

std::string fetchSettings(const std::string& url) {
    if (!common::isServiceAddress(url))
        throw std::runtime_error("The settings do not come from the service's own servers");
    const auto answer = fetch(url);
    if (answer.status == HTTPStatusCode::OK) return answer.text;
    throw std::runtime_error("The service gives no settings, status " +
                             std::to_string(static_cast<unsigned>(answer.status)));
}

bool isAnswered(const std::string& url) {
    network::URL address;
    network::ParseURL(url, address);
    // It may be an address for web sockets.
    address.scheme = "https";
    return fetch(address.ToString()).status >= HTTPStatusCode::SwitchingProtocols;
}

} // namespace package
