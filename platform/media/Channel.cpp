#include "platform/media/Channel.h"

#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace platform::media {
namespace {

struct Header {
    Kind kind;
    std::int32_t a;
    std::int32_t b;
    std::uint32_t size;
    std::uint32_t hasFile;
};

// More than a browser can send at once.
constexpr std::uint32_t longestText = 16 << 20;

// Room for one file descriptor that is sent with the message.
union Ancillary {
    cmsghdr header;
    char bytes[CMSG_SPACE(sizeof(int))];
};

} // namespace

Channel::~Channel() {
    ::close(_socket);
    for (const int file : _files) ::close(file);
}

void Channel::close() {
    shutdown(_socket, SHUT_RDWR);
}

bool Channel::send(const Message& message) {
    if (message.text.size() > longestText) return false;
    Header header{message.kind, message.a, message.b, static_cast<std::uint32_t>(message.text.size()),
                  message.file >= 0};
    iovec parts[] = {{&header, sizeof header}, {const_cast<char*>(message.text.data()), message.text.size()}};
    Ancillary ancillary{};
    msghdr envelope{};
    envelope.msg_iov = parts;
    envelope.msg_iovlen = 2;
    if (message.file >= 0) {
        envelope.msg_control = ancillary.bytes;
        envelope.msg_controllen = sizeof ancillary.bytes;
        auto* const control = CMSG_FIRSTHDR(&envelope);
        control->cmsg_level = SOL_SOCKET;
        control->cmsg_type = SCM_RIGHTS;
        control->cmsg_len = CMSG_LEN(sizeof(int));
        std::memcpy(CMSG_DATA(control), &message.file, sizeof(int));
    }

    const std::lock_guard lock(_writing);
    while (parts[0].iov_len + parts[1].iov_len > 0) {
        const auto sent = sendmsg(_socket, &envelope, MSG_NOSIGNAL);
        if (sent < 0) {
            if (errno == EINTR) continue;
            return false;
        }
        // The file was sent with the first bytes.
        envelope.msg_control = nullptr;
        envelope.msg_controllen = 0;
        auto rest = static_cast<std::size_t>(sent);
        for (auto& part : parts) {
            const auto taken = std::min(rest, part.iov_len);
            part.iov_base = static_cast<char*>(part.iov_base) + taken;
            part.iov_len -= taken;
            rest -= taken;
        }
    }
    return true;
}

bool Channel::read(void* target, std::size_t size) {
    for (std::size_t done = 0; done < size;) {
        iovec part{static_cast<char*>(target) + done, size - done};
        Ancillary ancillary{};
        msghdr envelope{};
        envelope.msg_iov = &part;
        envelope.msg_iovlen = 1;
        envelope.msg_control = ancillary.bytes;
        envelope.msg_controllen = sizeof ancillary.bytes;
        const auto received = recvmsg(_socket, &envelope, MSG_CMSG_CLOEXEC);
        if (received < 0 && errno == EINTR) continue;
        if (received <= 0) return false;
        const auto* const control = CMSG_FIRSTHDR(&envelope);
        if (control && control->cmsg_type == SCM_RIGHTS) {
            int file;
            std::memcpy(&file, CMSG_DATA(control), sizeof file);
            _files.push_back(file);
        }
        done += static_cast<std::size_t>(received);
    }
    return true;
}

std::optional<Message> Channel::receive() {
    Header header;
    if (!read(&header, sizeof header) || header.size > longestText) return std::nullopt;
    Message message{header.kind, header.a, header.b, std::string(header.size, '\0')};
    if (!read(message.text.data(), message.text.size())) return std::nullopt;
    if (header.hasFile) {
        if (_files.empty()) return std::nullopt;
        message.file = _files.front();
        _files.pop_front();
    }
    return message;
}

} // namespace platform::media
