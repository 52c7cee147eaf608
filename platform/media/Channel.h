#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <string>

// The messages between the two parts of the media library: the small part in the client's process, and the
// media program that does the work. Both are always from the same build.
namespace platform::media {

enum class Kind : std::uint32_t {
    // Messages to the program.
    Session, // text: SessionSettings
    Proxy,   // a: port; text: host, user and password, each with its end
    LogLevel,
    Offer,         // text: the offer
    Stream,        // a: whether pictures may leave; if not, the program forgets what it has of them
    Send,          // text: a message for the data channel
    Frame,         // a, b: width, height; comes with the file that holds the pixels
    MaxResolution, // a, b: width, height; 0 is no limit
    Bandwidth,     // a, b: the limits in kbit/s, -1 when not given
    Quantization,  // a: -1 when not given
    SignOfLife,    // comes back as it is

    // Messages from the program.
    Answer,
    Connected,
    Disconnected,
    ChannelOpened,
    ChannelClosed,
    Message,    // text: came on the data channel
    FrameTaken, // the pixels have been read, the next frame may come
    Quality,
    Report,
    Error, // a: the code
    Log,   // a: the level, as setLogLevel counts them
};

struct SessionSettings {
    bool isLocal; // everything stays on this computer
    bool blocksPrivateAddresses;
    bool sendsReports;
    bool minimizesDelay;
    int resendRate;
    int iceTimeoutMs;
};

struct Message {
    Kind kind{};
    std::int32_t a = 0;
    std::int32_t b = 0;
    std::string text = {};
    // The receiver owns the file. The sender keeps its own descriptor.
    int file = -1;
};

// One end of the socket between the two parts. One thread can read while others write.
class Channel {
public:
    // Takes ownership of the socket.
    explicit Channel(int socket) : _socket(socket) {}
    ~Channel();
    Channel(const Channel&) = delete;
    Channel& operator=(const Channel&) = delete;

    // Waits for room. Returns false when the other side has gone.
    bool send(const Message& message);
    // Waits for a message. Returns nothing when the other side has gone.
    std::optional<Message> receive();
    // Ends both calls, also on threads that wait in them.
    void close();

    int socket() const { return _socket; }

private:
    bool read(void* target, std::size_t size);

    const int _socket;
    std::mutex _writing;
    std::deque<int> _files;
};

} // namespace platform::media
