// What a server says to the client's own network library: answers to requests, frames of a WebSocket, and a
// proxy's questions. The first byte chooses.

#include <openssl/sha.h>

#include <cstdint>
#include <mutex>

#include "Examples.h"
#include "network/NetworkClient.h"
#include "network/RawServer.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/websocket/IWebSocket.h"
#include "support/UserProxy.h"
#include "text/Base64.h"
#include "text/IgnoreCase.h"

using namespace std::string_literals;

namespace {

// For the server's threads.
std::mutex mutex;
// The run writes it and the server's threads read it, both under the mutex.
std::string answer;

void serve(RawServer::Socket& socket) {
    const auto head = RawServer::readHead(socket);
    const std::lock_guard lock(mutex);
    // A request with a key gets a real handshake before the fuzzed bytes. Without the right hash
    // of its key, the client would refuse the connection and never read them as frames.
    const auto place = head.find("Sec-WebSocket-Key: ");
    if (place != std::string::npos) {
        // The header's name with its colon and space has 19 characters, and a key of 16 bytes has
        // 24 in Base64.
        const auto key = head.substr(place + 19, 24) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
        unsigned char digest[20];
        SHA1(reinterpret_cast<const unsigned char*>(key.data()), key.size(), digest);
        RawServer::say(socket, "HTTP/1.1 101 Switching Protocols\r\nSec-WebSocket-Accept: " +
                                   conversion::Base64Encode(digest, sizeof(digest)) + "\r\n\r\n");
    }
    RawServer::say(socket, answer);
}

// To another server, which nobody here may call.
bool leadsAway(const std::string& text) {
    const auto place = common::toLowerAscii(text).find("location");
    return place != std::string::npos && text.find("//", place) != std::string::npos;
}

} // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
    // The suffix s keeps the zero bytes, at which a plain literal would end. The first byte is the
    // choice: 0 for an answer, 1 for frames, 2 for a proxy. In the fifth example 0x7e announces a
    // length of two bytes, and 0x007e is the 126 letters that follow.
    static const Examples examples(
        {"\0HTTP/1.1 200 OK\r\nContent-Length: 3\r\nSet-Cookie: a=b; Path=/; Max-Age=9\r\n\r\nabc"s,
         "\0HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3;x=y\r\nabc\r\n0\r\nA: b\r\n\r\n"s,
         "\0HTTP/1.0 301 Moved\r\nLocation: /there?x#y\r\n\r\n"s,
         "\1\x81\x03one\x02\x02tw\x80\x01o\x89\x01p\x88\x02\x03\xe8"s,
         "\1\x82\x7e\x00\x7e"s + std::string(126, 'x'),
         "\2HTTP/1.1 407 Who?\r\nProxy-Authenticate: Digest realm=\"r\", nonce=\"n\", qop=\"auth\", "
         "stale=true\r\n"
         "Proxy-Authenticate: NTLM TlRMTVNTUAACAAAA\r\nContent-Length: 0\r\n\r\n"s});
    return examples.mutate(data, size, maximum, seed);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static NetworkClient client;
    static const RawServer server(serve);
    if (size == 0) return 0;
    {
        // The lock must end with this block, since the server's thread needs it to answer while
        // the client waits below.
        const std::lock_guard lock(mutex);
        answer.assign(reinterpret_cast<const char*>(data) + 1, size - 1);
        // With -1, libFuzzer does not keep the input in its corpus.
        if (leadsAway(answer)) return -1;
    }
    if (data[0] % 3 == 1) {
        const auto socket = client.factory().CreateWebSocket();
        int messages = 0;
        bool isOver = false;
        // Each message asks for the next one, until an error or the 1001st message. The handlers
        // hold references to the locals here.
        const std::function<void()> receive = [&] {
            socket->Receive([&](network::ITCPSocket::ErrorCode code, const network::Bytes&) {
                isOver = code != network::ITCPSocket::ErrorCode::NoError || ++messages > 1000;
                if (!isOver) receive();
            });
        };
        socket->Open(server.address("ws"), [&](network::HTTPStatusCode status, auto) {
            // Any status but 101 means that no frames will follow.
            isOver = static_cast<unsigned>(status) != 101;
            if (!isOver) receive();
        });
        // A link that neither fails nor ends in time is a failure of the client.
        if (!client.runUntil([&] { return isOver; })) std::abort();
        return 0;
    }
    const bool isProxy = data[0] % 3 == 2;
    // This is called in both cases, so that the choice of an earlier run does not last into this
    // one.
    setUserProxy("127.0.0.1:" + std::to_string(server.port()), isProxy);
    client.factory().GetNetworkConnectivity()->GetProxyPasswords()->enter(
        "127.0.0.1:" + std::to_string(server.port()), {"anna", "geheim"});
    client.ask(isProxy ? "https://service.test/" : server.address() + "/");
    return 0;
}
