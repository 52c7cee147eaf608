#include "network/socket/AsyncTCPSocket.h"

#include <algorithm>

#include <boost/asio/post.hpp>

#include "network/AsyncService.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyTunnel.h"
#include "network/proxy/SocketSignals.h"
#include "network/socket/AsyncSSLContext.h"
#include "network/socket/ReceiveBuffer.h"
#include "network/socket/SocketStream.h"

namespace network {

using Error = SocketStream::Error;

struct AsyncTCPSocket::Receiving {
    ReceiveBuffer buffer;
    ReceiveCompletion completion;
};

const char* ToString(ITCPSocket::ErrorCode code) {
    static constexpr const char* names[] = {"NoError",
                                            "HostLookupFailed",
                                            "TcpConnectFailed",
                                            "TlsHandshakeFailed",
                                            "ProxyAuthRequired",
                                            "ProxyTunnelFailed",
                                            "WriteFailed",
                                            "ReadFailed",
                                            "",
                                            "ConnectionClosed",
                                            "NoNetwork"};
    return names[static_cast<int>(code)];
}

std::shared_ptr<AsyncTCPSocket> AsyncTCPSocket::create(const SocketServices& services) {
    const std::shared_ptr<AsyncTCPSocket> socket(new AsyncTCPSocket(services));
    socket->_closeSignal = services.connectivity->GetSocketSignals().closeSockets.connect(
        [weak = std::weak_ptr<AsyncTCPSocket>(socket)] {
            const auto self = weak.lock();
            if (!self) return;
            // Close at once, without a TLS goodbye.
            self->_stream->cut();
            self->Close({});
        });
    return socket;
}

AsyncTCPSocket::AsyncTCPSocket(const SocketServices& services)
    : _services(services), _stream(std::make_shared<SocketStream>(services.loop->IoContext(), _limit)) {}

AsyncTCPSocket::~AsyncTCPSocket() {
    _stream->cut();
}

void AsyncTCPSocket::Connect(const std::string& host, std::uint16_t port, bool useTLS, const Proxies& proxies,
                             Completion completion) {
    _host = host;
    _port = port;
    auto finish = [self = shared_from_this(), hasProxy = !proxies.empty(),
                   completion = std::move(completion)](ErrorCode code) {
        self->tellHindrance(code, hasProxy);
        completion(code);
    };
    auto secureIt = [self = shared_from_this(), useTLS, finish = std::move(finish)](ErrorCode code) {
        if (code != ErrorCode::NoError || !useTLS) return finish(code);
        self->secure(self->_host, finish);
    };
    if (proxies.empty()) {
        open({{host, port}},
             [secureIt = std::move(secureIt)](ErrorCode code, std::size_t) { secureIt(code); });
    } else {
        ProxyTunnel::open(shared_from_this(), proxies, std::move(secureIt));
    }
}

void AsyncTCPSocket::tellHindrance(ErrorCode code, bool hasProxy) const {
    const auto tell = [this](Hindrance hindrance) { _services.connectivity->SetHindrance(hindrance); };
    switch (code) {
        case ErrorCode::NoError:
            return tell(Hindrance::None);
        case ErrorCode::NoNetwork:
            return tell(Hindrance::Network);
        case ErrorCode::HostLookupFailed:
            return tell(hasProxy ? Hindrance::Proxy : Hindrance::Network);
        case ErrorCode::TcpConnectFailed:
            return tell(hasProxy ? Hindrance::Proxy : Hindrance::Servers);
        case ErrorCode::ProxyAuthRequired:
            return tell(Hindrance::ProxyPassword);
        default:
            // The tunnel or the handshake has already reported a more exact reason.
            return;
    }
}

bool AsyncTCPSocket::isOffline() const {
    return !_services.connectivity->IsConnected();
}

void AsyncTCPSocket::open(std::vector<Place> places, Opened opened) {
    if (isOffline()) return opened(ErrorCode::NoNetwork, 0);
    _isConnected = false;
    _stream->cut();
    const auto connector =
        std::make_shared<Connector>(_services.loop->IoContext(), _limit, _keepAlive, std::move(places),
                                    [self = shared_from_this(), opened = std::move(opened)](
                                        ErrorCode code, const auto& stream, std::size_t place) {
                                        if (stream) {
                                            self->_stream = stream;
                                            self->_isConnected = true;
                                            self->_services.connectivity->ResetConnectivityCheck();
                                        }
                                        opened(code, place);
                                    });
    _connector = connector;
    connector->goOn();
}

void AsyncTCPSocket::secure(const std::string& host, Completion completion) {
    if (isOffline()) return completion(ErrorCode::NoNetwork);
    auto* const context = _services.tls->get();
    if (!context || !_isConnected) return completion(ErrorCode::TlsHandshakeFailed);
    _logger.debug("Starting SSL handshake");
    _stream->startTLS(*context, host,
                      [self = shared_from_this(), stream = _stream, completion = std::move(completion)](
                          const Error& error, std::size_t) {
                          if (!error) {
                              self->_logger.debug("SSL handshake done");
                              self->_services.connectivity->ResetConnectivityCheck();
                              return completion(ErrorCode::NoError);
                          }
                          Error isUnknown;
                          const auto peer = stream->socket().remote_endpoint(isUnknown);
                          const auto name = isUnknown ? "remote endpoint"
                                                      : '<' + peer.address().to_string() + ':' +
                                                            std::to_string(peer.port()) + '>';
                          self->_logger.error("SSL handshake failed when connecting to %s; reason: %s",
                                              name.c_str(), ErrorReason(error).c_str());
                          self->_services.connectivity->SetHindrance(stream->handshakeHindrance());
                          stream->cut();
                          self->_isConnected = false;
                          completion(ErrorCode::TlsHandshakeFailed);
                      });
}

void AsyncTCPSocket::Close(Completion completion) {
    _closeSignal.disconnect();
    _logger.debug("Canceling pending handlers on TCP socket.");
    _isConnected = false;
    if (const auto connector = _connector.lock())
        boost::asio::post(_services.loop->IoContext(), [connector] { connector->stop(); });
    _logger.debug("Shutting down TCP socket.");
    // Runs after the completions of the operations under way.
    _stream->close([self = shared_from_this(), completion = std::move(completion)] {
        if (!completion) return;
        boost::asio::post(self->_services.loop->IoContext(),
                          [completion] { completion(ErrorCode::NoError); });
    });
}

ITCPSocket::ErrorCode AsyncTCPSocket::explain(const Error& error, const char* operation, ErrorCode code) {
    if (error == boost::asio::error::operation_aborted) {
        _logger.debug("Connection closed.");
        return ErrorCode::ConnectionClosed;
    }
    _logger.error("TCP %s error; reason: %s", operation, ErrorReason(error).c_str());
    // The connection is useless now. Without this, a read without a time limit would wait for ever.
    _stream->cut();
    return code;
}

void AsyncTCPSocket::Send(CBYTESubBuffer bytes, SendCompletion completion) {
    Send(std::move(bytes), true, std::move(completion));
}

void AsyncTCPSocket::Send(CBYTESubBuffer bytes, bool hasPriority, SendCompletion completion) {
    if (isOffline()) return completion(ErrorCode::NoNetwork, 0);
    auto sendings = _sendings.lock();
    if (!sendings) _sendings = sendings = std::make_shared<Sendings>();
    const bool isFirst = sendings->empty();
    auto place = sendings->end();
    if (hasPriority && !isFirst) {
        place = std::find_if(std::next(sendings->begin()), place,
                             [](const Sending& other) { return !other.hasPriority; });
    }
    sendings->insert(place, {std::move(bytes), std::move(completion), hasPriority});
    if (isFirst) sendNext(sendings);
}

void AsyncTCPSocket::sendNext(const std::shared_ptr<Sendings>& sendings) {
    const auto& bytes = sendings->front().bytes;
    _stream->write(bytes.data(), bytes.length,
                   [self = shared_from_this(), sendings](const Error& error, std::size_t written) {
                       if (error) return self->failSendings(*sendings, error, written);
                       const auto sent = std::move(sendings->front());
                       sendings->pop_front();
                       // Start the next sending before the completion: the completion may send more, which
                       // must wait for its turn.
                       if (!sendings->empty()) self->sendNext(sendings);
                       sent.completion(ErrorCode::NoError, written);
                   });
}

// The connection is over: all waiting sendings fail with it.
void AsyncTCPSocket::failSendings(Sendings& sendings, const Error& error, std::size_t written) {
    const auto code = explain(error, "write", ErrorCode::WriteFailed);
    for (auto& sending : std::exchange(sendings, {})) sending.completion(code, std::exchange(written, 0));
}

void AsyncTCPSocket::Receive(std::uint32_t count, ReceiveCompletion completion) {
    receive(count, false, std::move(completion));
}

void AsyncTCPSocket::Await(std::uint32_t count, ReceiveCompletion completion) {
    receive(count, true, std::move(completion));
}

void AsyncTCPSocket::receive(std::uint32_t count, bool isPatient, ReceiveCompletion completion) {
    if (count == 0) return completion(ErrorCode::NoError, {});
    if (isOffline()) return completion(ErrorCode::NoNetwork, {});
    receiveMore(std::make_shared<Receiving>(Receiving{ReceiveBuffer(count), std::move(completion)}),
                isPatient);
}

void AsyncTCPSocket::receiveMore(const std::shared_ptr<Receiving>& receiving, bool isPatient) {
    const auto room = receiving->buffer.room();
    auto done = [self = shared_from_this(), receiving](const Error& error, std::size_t size) {
        receiving->buffer.commit(size);
        if (error) return receiving->completion(self->explain(error, "read", ErrorCode::ReadFailed), {});
        if (!receiving->buffer.isFull()) return self->receiveMore(receiving, false);
        self->_services.connectivity->ResetConnectivityCheck();
        receiving->completion(ErrorCode::NoError, CBYTESubBuffer(receiving->buffer.take()));
    };
    if (isPatient) {
        _stream->awaitSome(room.data, room.size, std::move(done));
    } else {
        _stream->readSome(room.data, room.size, std::move(done));
    }
}

} // namespace network
