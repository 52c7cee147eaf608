/*
 * Opens a WebSocket over a TCP socket and then exchanges frames on it. Open connects, through a
 * proxy if needed, sends an HTTP upgrade request and checks the server's answer to a random key.
 * Receive reads a frame in three steps: the first two bytes, the rest of the header, the payload.
 * Control frames are handled on the way, and the same completion is handed on until a data frame,
 * an error or the end of the connection. The callbacks hold a shared pointer to the object, so it
 * must be owned by one.
 */
#include "network/websocket/AsyncWebSocket.h"

#include <openssl/sha.h>

#include "common/logging/Masking.h"
#include "network/http/AsyncHTTPConnection.h"
#include "network/proxy/INetworkConnectivity.h"
#include "text/Base64.h"
#include "text/Random.h"

namespace network {
namespace {

// Makes 16 new random bytes for each handshake, which are 24 characters in Base64. An answer
// recorded from another handshake does not fit them.
std::string makeKey() {
    unsigned char bytes[16];
    conversion::GenerateRandomBytes(bytes, sizeof(bytes));
    return conversion::Base64Encode(bytes, sizeof(bytes));
}

// The answer to the key proves that the server speaks WebSocket.
std::string answerTo(const std::string& key) {
    // RFC 6455 fixes this text. It is appended to the Base64 form of the key, not to the decoded
    // bytes. The 20 bytes of the SHA-1 digest become 28 characters.
    const auto text = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
    unsigned char digest[SHA_DIGEST_LENGTH];
    SHA1(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
    return conversion::Base64Encode(digest, sizeof(digest));
}

} // namespace

AsyncWebSocket::AsyncWebSocket(const SocketServices& services) : _socket(AsyncTCPSocket::create(services)) {}

AsyncWebSocket::~AsyncWebSocket() = default;

void AsyncWebSocket::Open(const std::string& url, HTTPResponseHandler completion) {
    Open(url, {}, std::move(completion));
}

void AsyncWebSocket::Open(const std::string& address, const Headers& headers,
                          HTTPResponseHandler completion) {
    URL url;
    const bool isAddress = ParseURL(address, url);
    url.Normalize();
    url.ApplyDefaultPort();
    // The port is checked after the default is applied, so an address without a port is not
    // refused too early. This also comes before the port is narrowed to 16 bits below.
    if (!isAddress || !url.HasValidPort()) {
        _logger.error("This is no address: %s", common::maskUrl(address).c_str());
        // Here the completion runs before Open returns.
        return completion(HTTPStatusCode::ConnectFailed, nullptr);
    }
    const bool useTLS = url.scheme == "https" || url.scheme == "wss";
    _socket->Connect(
        url.host, static_cast<std::uint16_t>(url.port), useTLS,
        _socket->services().connectivity->FindProxy(url.ToString()),
        [self = shared_from_this(), url, headers, completion = std::move(completion)](ErrorCode code) {
            if (code == ErrorCode::NoError) return self->upgrade(url, headers, completion);
            // Reported with its own status, so that the caller can tell a missing login from a
            // dead connection.
            if (code == ErrorCode::ProxyAuthRequired) {
                self->_logger.debug("Authentication required when connecting to web socket proxy <%s>",
                                    self->_socket->askingProxy().c_str());
                return completion(HTTPStatusCode::ProxyAuthenticationRequired, nullptr);
            }
            self->_logger.error("Connection failed while negotiating web socket connection");
            completion(HTTPStatusCode::ConnectFailed, nullptr);
        });
}

void AsyncWebSocket::upgrade(const URL& url, const Headers& headers, const HTTPResponseHandler& completion) {
    const auto key = makeKey();
    const auto request = std::make_shared<AsyncHTTPRequest>();
    request->SetMethod("GET");
    request->headers = {{"Cache-Control", "no-cache"}, {"Pragma", "no-cache"},
                        {"Upgrade", "websocket"},      {"Connection", "upgrade"},
                        {"Sec-WebSocket-Key", key},    {"Sec-WebSocket-Version", "13"}};
    // Appended, not merged: a name that is already in the list above is then there twice.
    request->headers.insert(request->headers.end(), headers.begin(), headers.end());
    std::make_shared<AsyncHTTPConnection>(_socket)->SubmitRequest(
        url.ToString(), request,
        [self = shared_from_this(), key, completion](HTTPStatusCode status,
                                                     std::unique_ptr<IHTTPResponse> answer) {
            // The status can change here: a 101 with a wrong accept header becomes BadRequest, and
            // the socket is closed like after any other refusal. The caller still gets the answer,
            // to read its details.
            status = self->examine(status, answer.get(), key);
            // Set before the completion runs, because the caller may send or close from there.
            self->_isOpen = status == HTTPStatusCode::SwitchingProtocols;
            if (!self->_isOpen) self->_socket->Close({});
            completion(status, std::move(answer));
        });
}

// Reads the answer only when the status is 101, so a null answer does no harm with other statuses.
HTTPStatusCode AsyncWebSocket::examine(HTTPStatusCode status, const IHTTPResponse* answer,
                                       const std::string& key) {
    if (status != HTTPStatusCode::SwitchingProtocols) {
        _logger.error("Unexpected HTTP status code %u while negotiating web socket connection",
                      static_cast<unsigned>(status));
        _socket->services().connectivity->SetHindrance(toHindrance(static_cast<unsigned>(status)));
        return status;
    }
    const auto accept = answer->GetHeader("Sec-WebSocket-Accept");
    if (accept == answerTo(key)) return status;
    _logger.error("%s header 'Sec-WebSocket-Accept' while negotiating web socket connection",
                  accept.empty() ? "Missing" : "Invalid value for");
    return HTTPStatusCode::BadRequest;
}

void AsyncWebSocket::sendFrame(Opcode opcode, const Bytes& payload, Completion completion) {
    // Changed before the frame is on its way, so that a close frame arriving meanwhile counts as
    // the answer to ours.
    if (opcode == Opcode::Close) _isOpen = false;
    // RFC 6455 wants a client to mask every frame, each with a new unpredictable key.
    MaskingKey key;
    conversion::GenerateRandomBytes(key.data(), key.size());
    // MakeFrame copies the payload into the frame, and the buffer owns the frame. The caller's
    // payload may go away as soon as this returns.
    _socket->Send(CBYTESubBuffer(MakeFrame(opcode, payload.data(), payload.size(), key)),
                  [completion = std::move(completion)](ErrorCode code, std::size_t) { completion(code); });
}

void AsyncWebSocket::Send(Bytes payload, Completion completion) {
    sendFrame(Opcode::Binary, payload, std::move(completion));
}

// Leaves the socket open: a Receive closes it when the other side's close frame arrives. The
// completion must not be empty, and it runs even if sending failed.
void AsyncWebSocket::Close(std::function<void()> completion) {
    sendFrame(Opcode::Close, {}, [completion = std::move(completion)](ErrorCode) { completion(); });
}

void AsyncWebSocket::Receive(ReceiveCompletion completion) {
    // No time limit: a server may send nothing for a long time.
    _socket->Await(FrameHeader::firstSize, [self = shared_from_this(), completion = std::move(completion)](
                                               ErrorCode code, const CBYTESubBuffer& first) {
        if (code != ErrorCode::NoError) return completion(code, {});
        FrameHeader header(first.data());
        // Asks for 0 bytes when the frame is unmasked and has at most 125 bytes. An unmasked frame
        // of 300 bytes needs 2 more for its length. With 0 bytes, readRest() does not touch the
        // pointer.
        self->_socket->Receive(
            static_cast<std::uint32_t>(header.restSize()),
            [self, header, completion](ErrorCode restCode, const CBYTESubBuffer& rest) mutable {
                if (restCode != ErrorCode::NoError) return completion(restCode, {});
                header.readRest(rest.data());
                self->receivePayload(header, completion);
            });
    });
}

void AsyncWebSocket::receivePayload(const FrameHeader& header, ReceiveCompletion completion) {
    // The length comes from the other side, so it is checked before anything is received for it.
    // The limit also ensures that the cast to 32 bits below loses nothing.
    if (!header.isAcceptable()) {
        _logger.error("No frame: opcode %d with %llu bytes", static_cast<int>(header.opcode),
                      static_cast<unsigned long long>(header.length));
        return end(ErrorCode::ReadFailed, completion);
    }
    _socket->Receive(static_cast<std::uint32_t>(header.length),
                     [self = shared_from_this(), header, completion = std::move(completion)](
                         ErrorCode code, CBYTESubBuffer bytes) {
                         if (code != ErrorCode::NoError) return completion(code, {});
                         // An empty frame may come without a buffer. Otherwise the bytes are moved
                         // out, not copied.
                         auto payload = bytes.buffer ? std::move(*bytes.buffer) : Bytes();
                         if (header.isMasked) Mask(payload.data(), payload.size(), header.key);
                         self->onFrame(header.opcode, std::move(payload), completion);
                     });
}

void AsyncWebSocket::onFrame(Opcode opcode, Bytes payload, const ReceiveCompletion& completion) {
    const auto self = shared_from_this();
    switch (opcode) {
        case Opcode::Ping:
            // The pong returns the ping's payload, as the RFC demands. Receiving goes on only
            // after the pong is sent, and the caller notices nothing of it.
            return sendFrame(Opcode::Pong, payload,
                             [self, completion](ErrorCode) { self->Receive(completion); });
        case Opcode::Pong:
            return Receive(completion);
        case Opcode::Close:
            // False means that our close frame went out first, so this one is the answer and needs
            // no reply. Otherwise the other side began, and its payload is sent back before the
            // socket closes.
            if (!_isOpen) return end(ErrorCode::ConnectionClosed, completion);
            return sendFrame(Opcode::Close, payload, [self, completion](ErrorCode) {
                self->end(ErrorCode::ConnectionClosed, completion);
            });
        // Text, Binary and Continuation end up here, since isAcceptable() has refused unknown
        // opcodes.
        default:
            return completion(ErrorCode::NoError, std::move(payload));
    }
}

// Reports the given code only after the socket has closed, whatever the result of closing. The
// completion is copied, because the reference may not live that long.
void AsyncWebSocket::end(ErrorCode code, const ReceiveCompletion& completion) {
    _socket->Close([completion, code](ErrorCode) { completion(code, {}); });
}

} // namespace network
