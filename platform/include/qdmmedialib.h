#pragma once

// The media library. It sends pictures of the screen and short texts to a technician's browser.
// Real: a program of its own does the work, see platform/media/.
//
// Listeners are called on the library's threads. After a listener was replaced, it gets no more calls.

#include <cstdint>
#include <string>

namespace qdmmedialib {

// -- Pictures

class IVideoFrame {
public:
    virtual ~IVideoFrame() = default;

    // Copies the pixels. They have 32 bits with blue first. Rows come from the top unless told otherwise, and
    // all have the same number of bytes. Returns null when the sizes don't fit.
    static IVideoFrame* CreateFromARGB(const void* pixels, std::size_t size, int width, int height,
                                       bool isTopDown, int rotation, std::int64_t time);
    // The same with 16 bits for each pixel: five for each colour.
    static IVideoFrame* CreateFromARGB1555(const void* pixels, std::size_t size, int width, int height,
                                           bool isTopDown, int rotation, std::int64_t time);
};

class IVideoFrameSink {
public:
    virtual ~IVideoFrameSink() = default;
    // Takes ownership of the frame. When frames come faster than they can be sent, only the newest one is
    // kept.
    virtual void push(IVideoFrame* frame) = 0;
};

class IVideoCaptureListener {
public:
    virtual ~IVideoCaptureListener() = default;
    // The sink is null while no pictures are needed.
    virtual void OnVideoFrameSinkChange(IVideoFrameSink* sink) = 0;
};

// -- A session

constexpr int DATA_BANDWIDTH_LIMIT_NOT_GIVEN = -1;
constexpr int DEFAULT_VIDEO_FRAME_RESEND_RATE = 5;
constexpr int DEFAULT_ICE_CHECKING_TIMEOUT_MS = 10000;

struct SessionVideoConstraint {
    // 0 means no limit.
    int maxWidth = 0;
    int maxHeight = 0;
    int maxFrameRate = 0;
};

struct SessionFeatures {
    // The answer then contains no local addresses.
    bool blockPrivateIpAddresses = true;
    SessionVideoConstraint videoConstraint;
    bool ipv6 = false;
    bool sendPeriodicReports = false;
    bool defaultStreamForAudio = false;
    bool hardwareVideoEncoding = true;
    bool hardwareVideoDecoding = true;
    bool minimizePlayoutDelay = true;
    // How many times a second an unchanged picture is sent again, until it is sharp.
    int videoFrameResendRate = DEFAULT_VIDEO_FRAME_RESEND_RATE;
    bool screenShare = true;
    int dataBandwidthLimit = DATA_BANDWIDTH_LIMIT_NOT_GIVEN;
    int iceCheckingTimeoutMs = DEFAULT_ICE_CHECKING_TIMEOUT_MS;
};

struct AudioOptions {};

enum class ProxyType : int { Http };

struct ProxyInfo {
    ProxyInfo() = default;
    ProxyInfo(const char* host, std::size_t hostLength, std::uint16_t port, const char* user,
              std::size_t userLength, const char* password, std::size_t passwordLength, ProxyType type)
        : host(host, hostLength),
          port(port),
          user(user, userLength),
          password(password, passwordLength),
          type(type) {}

    bool IsComplete() const { return !host.empty() && port != 0; }

    std::string host;
    std::uint16_t port = 0;
    std::string user;
    std::string password;
    ProxyType type = ProxyType::Http;
};

// The only error that ends a session.
constexpr std::uint8_t fatalSessionError = 8;

class IMediaSessionListener {
public:
    virtual ~IMediaSessionListener() = default;

    virtual void onError(std::uint8_t code, const char* message) = 0;
    virtual void onConnected() = 0;
    virtual void onDisconnected() = 0;
    virtual void onClosed() = 0;
    virtual void onDataChannelConnected() = 0;
    virtual void onDataChannelClosed() = 0;
    virtual void onStream(const char* label) = 0;
    virtual void onPeerDisconnected(const char* peer) = 0;
    // From 1 for bad to 3 for good.
    virtual void onCallQuality(std::uint8_t quality) = 0;
};

class INetworkListener {
public:
    virtual ~INetworkListener() = default;
    virtual void pushMessage(const char* json) = 0;
};

// Carries messages to and from the technician before there is a connection. They are JSON texts with "type"
// and "data". The browser sends an "offer" and gets an "answer". "restart" asks for a new offer.
// "periodicReport" is sent at intervals.
class INetwork {
public:
    virtual ~INetwork() = default;
    virtual void send(const char* json) = 0;
    virtual void setListener(INetworkListener* listener) = 0;
};

class IEndpointMessageListener {
public:
    virtual ~IEndpointMessageListener() = default;
    virtual void onMessage(const char* text) = 0;
};

class IMediaSession {
public:
    virtual ~IMediaSession() = default;

    virtual void start() = 0;
    virtual void disconnect() = 0;
    virtual void release() = 0;
    virtual void setNetwork(INetwork* network) = 0;
    virtual void setListener(IMediaSessionListener* listener) = 0;
    virtual void setEndpointMessageListener(IEndpointMessageListener* listener) = 0;
    virtual void setVideoCaptureListener(IVideoCaptureListener* listener) = 0;
    virtual void startLocalStream(int stream, bool isVideo) = 0;
    virtual void stopLocalStream(int stream, bool isVideo) = 0;
    virtual void setStartupTuning(int value) = 0;
    // Returns false when the message was not sent.
    virtual bool sendDataChannelMessage(const char* text) = 0;
    virtual void setMaxResolution(int width, int height) = 0;
    virtual bool setVideoBandwidthEstimate(int minKbps, int maxKbps) = 0;
    virtual bool setVideoMaxQuantization(int maxQp) = 0;
};

// -- The library

struct LibFeatures {
    int fakeAudioDevices = 0;
};

class IZizovIzovevIdiListener {
public:
    virtual ~IZizovIzovevIdiListener() = default;
    virtual void onError(std::uint8_t code, const char* message) = 0;
};

class ILoggerListener {
public:
    virtual ~ILoggerListener() = default;
    virtual void error(const char* message) = 0;
    virtual void trace(const char* message) = 0;
    virtual void info(const char* message) = 0;
    virtual void warning(const char* message) = 0;
};

class IZizovIzovevIdi {
public:
    virtual ~IZizovIzovevIdi() = default;

    static IZizovIzovevIdi* CreateZizovIzovevIdi(const LibFeatures& features);

    virtual void release() = 0;
    virtual IMediaSession* createSession(INetwork* network, const SessionFeatures& features,
                                         const AudioOptions& audio, const ProxyInfo& proxy,
                                         const char* displayName, int reserved) = 0;
    virtual void setClientListener(IZizovIzovevIdiListener* listener) = 0;
    virtual void setLoggerListener(ILoggerListener* listener) = 0;
    // 0 logs everything, 1 useful information, 2 warnings, 3 errors, and 4 only failures that the program
    // itself could not handle.
    virtual void setLogLevel(int level) = 0;
};

} // namespace qdmmedialib
