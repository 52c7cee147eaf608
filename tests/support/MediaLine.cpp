#include "support/MediaLine.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <queue>
#include <stdexcept>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds longestWait{300};
constexpr std::chrono::milliseconds firstWait{60};
// The size that IP and UDP add to each packet.
constexpr std::size_t headerSize = 28;

sockaddr_in localAddress(std::uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

int openSocket() {
    const int result = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const auto address = localAddress(0);
    if (bind(result, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        throw std::runtime_error("the line gets no port");
    return result;
}

std::uint16_t portOf(int socket) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}

// Whether the packet is part of a picture, not of the connection's start.
bool isPicture(const std::string& packet) {
    return packet.size() > 500 && (packet[0] & 0xC0) == 0x80;
}

} // namespace

MediaLine::MediaLine() : _socket(openSocket()), _thread([this] { carry(); }) {}

MediaLine::~MediaLine() {
    _isEnding = true;
    _thread.join();
    close(_socket);
}

void MediaLine::lead(const Browser& browser) const {
    // The answer contains the media program's port. Replace it by the port of this line.
    browser.waitFor(R"((() => {
        const {prototype} = RTCPeerConnection;
        window.setAnswer ??= prototype.setRemoteDescription;
        window.mediaPort = window.isJoined = undefined;
        prototype.setRemoteDescription = async function({type, sdp}) {
            window.mediaPort = sdp.match(/ udp \d+ 127\.0\.0\.1 (\d+)/i)[1];
            while (!window.isJoined) await new Promise(done => setTimeout(done, 10));
            sdp = sdp.replace(/a=candidate.* tcp .*\r\n/gi, '').replace(/( udp \d+ 127\.0\.0\.1 )\d+/gi, '$1)" +
                    std::to_string(portOf(_socket)) + R"(');
            return setAnswer.call(this, {type, sdp});
        };
        return true;
    })())");
}

void MediaLine::join(const Browser& browser) {
    _program = static_cast<std::uint16_t>(std::stoi(browser.waitFor("Number(window.mediaPort)")));
    browser.waitFor("(window.isJoined = true)");
}

void MediaLine::carry() {
    std::queue<std::pair<Clock::time_point, std::string>> packets;
    Clock::time_point isFree, firstEnd;
    sockaddr_in browser{};
    const auto send = [&](const sockaddr_in& to, const std::string& packet) {
        sendto(_socket, packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    };
    const auto sendUp = [&](const std::string& packet) {
        send(browser, packet);
        _carried += packet.size();
    };
    while (!_isEnding) {
        using std::chrono::milliseconds;
        const auto next = packets.empty()
                              ? milliseconds(50)
                              : std::chrono::ceil<milliseconds>(packets.front().first - Clock::now());
        pollfd source{_socket, POLLIN, 0};
        const bool hasPacket = poll(&source, 1, std::clamp(static_cast<int>(next.count()), 0, 50)) > 0;
        const auto now = Clock::now();
        for (; !packets.empty() && packets.front().first <= now; packets.pop()) {
            if (!_isDead) sendUp(packets.front().second);
        }
        if (!hasPacket) continue;

        std::string packet(65536, '\0');
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const auto length =
            recvfrom(_socket, packet.data(), packet.size(), 0, reinterpret_cast<sockaddr*>(&from), &size);
        if (length < 0 || _isDead) continue;
        packet.resize(static_cast<std::size_t>(length));
        if (ntohs(from.sin_port) != _program) {
            browser = from;
            send(localAddress(_program), packet);
            continue;
        }
        if (isPicture(packet) && _areFirstHeld.exchange(false)) firstEnd = now + firstWait;
        if (now < firstEnd) {
            packets.emplace(firstEnd, std::move(packet));
        } else if (const int rate = _rate; rate == 0) {
            sendUp(packet);
        } else if (const auto start = std::max(now, isFree); start - now <= longestWait) {
            isFree = start + std::chrono::microseconds((packet.size() + headerSize) * 8000 /
                                                       static_cast<std::size_t>(rate));
            packets.emplace(isFree, std::move(packet));
        } else {
            _lost += packet.size();
        }
    }
}
