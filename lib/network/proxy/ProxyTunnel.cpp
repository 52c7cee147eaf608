#include "network/proxy/ProxyTunnel.h"

#include <algorithm>

#include "network/http/AsyncHTTPRequest.h"
#include "network/http/HTTPCookieStore.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/socket/SocketStream.h"
#include "system/ConsoleUser.h"

namespace network {
namespace {

// More rounds than all schemes together need.
constexpr int mostRounds = 10;

struct Challenge {
    std::string scheme;
    std::string parameters;
};

Challenge toChallenge(const std::string& header) {
    const auto blank = std::min(header.find_first_of(" \t"), header.size());
    return {header.substr(0, blank), header.substr(std::min(blank + 1, header.size()))};
}

std::string joined(const std::vector<std::string>& names) {
    std::string text;
    for (const auto& name : names) text += (text.empty() ? "" : ", ") + name;
    return text;
}

} // namespace

void ProxyTunnel::open(std::shared_ptr<AsyncTCPSocket> socket, Proxies proxies,
                       ITCPSocket::Completion completion) {
    std::shared_ptr<ProxyTunnel>(
        new ProxyTunnel(std::move(socket), std::move(proxies), std::move(completion)))
        ->connect();
}

ProxyTunnel::ProxyTunnel(std::shared_ptr<AsyncTCPSocket> socket, Proxies proxies,
                         ITCPSocket::Completion completion)
    : _socket(std::move(socket)), _proxies(std::move(proxies)), _completion(std::move(completion)) {
    _target.scheme = "http";
    _target.host = _socket->host();
    _target.port = _socket->port();
}

void ProxyTunnel::connect() {
    std::vector<Place> places;
    for (const auto& proxy : _proxies) {
        places.push_back(proxy.host.empty() ? Place{_socket->host(), _socket->port()}
                                            : Place{proxy.host, proxy.port});
    }
    _socket->open(std::move(places), [self = shared_from_this()](ErrorCode code, std::size_t place) {
        if (code != ErrorCode::NoError) {
            self->_proxies.clear();
            return self->fail(code);
        }
        const auto chosen = self->_proxies.begin() + static_cast<std::ptrdiff_t>(place);
        self->_proxy = *chosen;
        self->_proxies.erase(self->_proxies.begin(), chosen + 1);
        if (self->_proxy.host.empty()) return self->_completion(code);
        self->_account = std::make_shared<ProxyAccount>(
            self->_socket->services().connectivity->GetProxyPasswords(), self->_proxy);
        self->_scheme = nullptr;
        self->_roundsLeft = mostRounds;
        self->ask();
    });
}

void ProxyTunnel::fail(ErrorCode code) {
    if (code == ErrorCode::ProxyAuthRequired) _socket->setAskingProxy(_proxy.name());
    if (_failure == ErrorCode::NoError) _failure = code;
    _proxies.empty() ? _completion(_failure) : connect();
}

// Some proxies close the connection after they ask for a login.
void ProxyTunnel::askAnew() {
    _socket->open({{_proxy.host, _proxy.port}}, [self = shared_from_this()](ErrorCode code, std::size_t) {
        code == ErrorCode::NoError ? self->ask() : self->fail(code);
    });
}

void ProxyTunnel::ask() {
    _logger.debug("Sending HTTP CONNECT to proxy <%s:%d>", _proxy.host.c_str(), _proxy.port);
    const auto request = std::make_shared<AsyncHTTPRequest>();
    request->SetMethod("CONNECT");
    if (_scheme) {
        if (const auto authorization = _scheme->GetAuthorization(); !authorization.empty())
            request->AddHeader("Proxy-Authorization", _scheme->GetSchemeName() + ' ' + authorization);
    }
    std::make_shared<HTTPExchange>(
        _socket->stream(), _target, request, std::make_shared<HTTPCookieStore>(), HTTPExchange::Use::First,
        [self = shared_from_this()](HTTPExchange::Result answer) { self->onAnswer(std::move(answer)); })
        ->start(true);
}

void ProxyTunnel::onAnswer(HTTPExchange::Result answer) {
    _logger.debug("Proxy responds to HTTP CONNECT with status %u", static_cast<unsigned>(answer.status));
    auto code = ErrorCode::ProxyTunnelFailed;
    if (answer.status == HTTPStatusCode::OK) {
        _account->accept();
        return _completion(ErrorCode::NoError);
    }
    if (answer.status == HTTPStatusCode::ProxyAuthenticationRequired) code = authenticate(*answer.response);
    if (answer.status == HTTPStatusCode::Forbidden && _scheme && _scheme->CanRetryAfterForbidden())
        code = ErrorCode::NoError;
    // Some proxies ask for a login only once.
    if (answer.status == HTTPStatusCode::Unauthorized && _account->refuse())
        code = ErrorCode::ProxyAuthRequired;
    if (code == ErrorCode::ProxyTunnelFailed) tellHindrance(static_cast<unsigned>(answer.status));
    if (code != ErrorCode::NoError) return fail(code);
    if (--_roundsLeft == 0) return fail(ErrorCode::ProxyAuthRequired);
    answer.isOpen ? ask() : askAnew();
}

void ProxyTunnel::tellHindrance(unsigned status) const {
    const bool isAnswer = status >= 100;
    _socket->services().connectivity->SetHindrance(isAnswer ? toHindrance(status) : Hindrance::Proxy);
}

ProxyTunnel::ErrorCode ProxyTunnel::authenticate(const IHTTPResponse& answer) {
    const auto headers = answer.GetHeaders("Proxy-Authenticate");
    if (headers.empty()) {
        _logger.error("Proxy offers no authentication methods.");
        return ErrorCode::ProxyTunnelFailed;
    }
    std::vector<std::string> offered;
    for (const auto& header : headers) offered.push_back(common::toLowerAscii(toChallenge(header).scheme));

    auto chosen = offered.end();
    if (_scheme) {
        const auto name = _scheme->GetSchemeName();
        chosen = std::find(offered.begin(), offered.end(), common::toLowerAscii(name));
        if (chosen != offered.end()) {
            _logger.debug("Using existing service for authentication scheme '%s'", name.c_str());
        } else {
            _logger.debug("Abandoning previous authentication scheme %s", name.c_str());
            _scheme = nullptr;
        }
    }
    if (!_scheme) {
        const int best = ChooseAuthenticationScheme(offered);
        if (best < 0) {
            _logger.error(
                "Proxy offers authentication methods %s but none are supported by the socket implementation.",
                joined(offered).c_str());
            return ErrorCode::ProxyTunnelFailed;
        }
        chosen = offered.begin() + best;
    }
    const auto challenge = toChallenge(headers[static_cast<std::size_t>(chosen - offered.begin())]);
    _logger.info("Proxy authentication in progress with foundation. Authentication method: %s .",
                 challenge.scheme.c_str());
    const auto& connectivity = _socket->services().connectivity;
    if (!_scheme) {
        _logger.debug("Instantiating new service for authentication scheme %s", challenge.scheme.c_str());
        _scheme = CreateAuthentication(_account, _target.ToString(), challenge.scheme);
    }
    connectivity->GetSocketSignals().proxyAuthentication(
        ToProxyAuthenticationMethod(_scheme->GetSchemeName()));
    _scheme->ProcessChallenge(challenge.parameters);
    if (_scheme->CanAuthenticate()) return ErrorCode::NoError;
    // When another user has signed in since the proxy was chosen, the next search finds the proxy of that
    // user.
    return _proxy.isFor({}) ? ErrorCode::ProxyAuthRequired : ErrorCode::TcpConnectFailed;
}

} // namespace network
