/*
 * Runs the media program in a process of its own and stands between it and the caller's listeners.
 * After start(), run() launches one program after another on _thread. runProgram() gives each a
 * channel, a thread in write() that empties _outgoing and sends pictures, and the loop in read(),
 * which passes what comes back to handle(). What set() stores in _settings outlives a program and
 * is sent to its successor. Where both locks are needed, _listeners is taken before _mutex, and no
 * listener is called while _mutex is held.
 */
#include "platform/media/Session.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <utility>

#include "deployment/Settings.h"
#include "platform/media/Library.h"
#include "platform/media/SignalText.h"
#include "platform/system/Launch.h"
#include "platform/system/ProcessTable.h"
#include "winerror.h"

namespace platform::media {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto programName = L"ZizovIzovevIdi.exe";
// A new program that ends before this time is not replaced. It would fail again and again.
constexpr auto shortLife = 10s;
// After this silence, the program is asked for a sign of life. It has the same time to answer.
constexpr int longestSilenceMs = 10'000;
// Far longer than the offer of any browser.
constexpr std::size_t longestOffer = 256 * 1024;
// The most messages that wait for the data channel.
constexpr std::size_t mostWaiting = 1000;

constexpr int trace = 0, warning = 2, error = 3;

SessionSettings toSettings(const qdmmedialib::SessionFeatures& features) {
    const std::string_view baseUrl = deployment::baseUrl;
    return {baseUrl.find("//127.0.0.1") != baseUrl.npos,
            features.blockPrivateIpAddresses,
            features.sendPeriodicReports,
            features.minimizePlayoutDelay,
            features.videoFrameResendRate,
            features.iceCheckingTimeoutMs};
}

std::string bytesOf(const SessionSettings& settings) {
    return {reinterpret_cast<const char*>(&settings), sizeof settings};
}

// Splits a program's output into lines.
class Lines {
public:
    explicit Lines(Library& library) : _library(library) {}
    ~Lines() {
        if (!_rest.empty()) log(_rest);
    }

    // Returns false at the end of the output.
    bool read(int file) {
        char bytes[4096];
        const auto size = ::read(file, bytes, sizeof bytes);
        if (size <= 0) return size < 0 && errno == EINTR;
        _rest.append(bytes, static_cast<std::size_t>(size));
        // Logs the complete lines and keeps the rest for the next read. From "ab\n\ncd", it logs
        // ab, skips the empty line and keeps cd.
        for (std::size_t end; (end = _rest.find('\n')) != _rest.npos; _rest.erase(0, end + 1)) {
            if (end > 0) log(_rest.substr(0, end));
        }
        return true;
    }

private:
    // The encoder prints a remark about its settings at each start.
    void log(const std::string& line) {
        _library.log(line.rfind("[OpenH264]", 0) == 0 ? trace : warning, line);
    }

    Library& _library;
    std::string _rest;
};

} // namespace

Session::Session(Library& library, qdmmedialib::INetwork* network,
                 const qdmmedialib::SessionFeatures& features, const qdmmedialib::ProxyInfo& proxy)
    : _library(library), _network(network) {
    set({Kind::Session, 0, 0, bytesOf(toSettings(features))});
    set({Kind::LogLevel, library.logLevel()});
    if (proxy.IsComplete()) {
        std::string text;
        // Each part keeps its closing zero, which separates it from the next: host p, user u and
        // password s become six bytes.
        for (const auto& part : {proxy.host, proxy.user, proxy.password})
            text.append(part.c_str(), part.size() + 1);
        set({Kind::Proxy, proxy.port, 0, text});
    }
    // The settings are queued before the network gets its listener, so they go out ahead of the
    // first offer.
    setMaxResolution(features.videoConstraint.maxWidth, features.videoConstraint.maxHeight);
    // Set this now, so that no offer is lost. An offer waits for the start.
    network->setListener(this);
}

// The library must forget the session first, or setLogLevel() could still reach it. Then end()
// stops the loop in run(), without which join() would wait on. A listener called on _thread must
// not release the session, as a thread can't join itself.
Session::~Session() {
    _library.remove(this);
    end();
    if (_thread.joinable()) _thread.join();
}

// Call this once at most: assigning to a std::thread that is still joinable ends the process.
void Session::start() {
    _thread = std::thread([this] { run(); });
}

void Session::disconnect() {
    // end() clears the listener, so onClosed() must come first.
    reportEnd();
    end();
}

void Session::reportEnd() {
    const std::lock_guard lock(_listeners);
    if (_listener) _listener->onClosed();
}

// Does not wait for _thread. Closing the channel is what ends read(), and run() then sees
// _isStopped and launches nothing more.
void Session::end() {
    {
        const std::lock_guard lock(_listeners);
        _network = nullptr;
        _listener = nullptr;
        _messages = nullptr;
    }
    setVideoCaptureListener(nullptr);
    const std::lock_guard lock(_mutex);
    _isStopped = true;
    if (_channel) _channel->close();
    _changed.notify_all();
}

void Session::setNetwork(qdmmedialib::INetwork* network) {
    const std::lock_guard lock(_listeners);
    _network = network;
}

void Session::setListener(qdmmedialib::IMediaSessionListener* listener) {
    const std::lock_guard lock(_listeners);
    _listener = listener;
}

void Session::setEndpointMessageListener(qdmmedialib::IEndpointMessageListener* listener) {
    const std::lock_guard lock(_listeners);
    _messages = listener;
}

void Session::setVideoCaptureListener(qdmmedialib::IVideoCaptureListener* listener) {
    const std::lock_guard lock(_listeners);
    // The old source must give up the sink before it is forgotten. With _hasSink back at false,
    // offerSink() then treats the new source as one without a sink.
    if (_pictures && _hasSink) _pictures->OnVideoFrameSinkChange(nullptr);
    _hasSink = false;
    _pictures = listener;
    offerSink();
}

// Can be called after any change of state: it compares what is wanted with what was last told, and
// calls a listener only when they differ.
void Session::offerSink() {
    const std::lock_guard lock(_listeners);
    bool isWanted;
    {
        // Released before the calls below, because a source may push a picture at once, and push()
        // takes _mutex.
        const std::lock_guard state(_mutex);
        isWanted = _isConnected && _isStreamStarted;
    }
    const bool wasReported = std::exchange(_isStreamReported, isWanted);
    // The listener may set a source during this call. The nested offerSink() then hands over the
    // sink, and the check below finds nothing left to do.
    if (isWanted && !wasReported && _listener) _listener->onStream("screen");
    if (!_pictures || isWanted == _hasSink) return;
    _hasSink = isWanted;
    _pictures->OnVideoFrameSinkChange(isWanted ? this : nullptr);
}

void Session::setStream(bool isStarted) {
    {
        const std::lock_guard lock(_mutex);
        _isStreamStarted = isStarted;
        // Forgets the last picture too, or a replacement program would get one from before the
        // stop.
        if (!isStarted) {
            _next = nullptr;
            _sent = nullptr;
        }
    }
    set({Kind::Stream, isStarted});
    offerSink();
}

void Session::startLocalStream(int, bool) {
    setStream(true);
}

void Session::stopLocalStream(int, bool) {
    setStream(false);
}

// True means queued, not delivered: the queue is cleared for a new program. Waiting messages of
// all kinds count towards the limit.
bool Session::sendDataChannelMessage(const char* text) {
    const std::lock_guard lock(_mutex);
    if (!_isChannelOpen || _outgoing.size() >= mostWaiting) return false;
    _outgoing.push_back({Kind::Send, 0, 0, text});
    _changed.notify_all();
    return true;
}

void Session::setMaxResolution(int width, int height) {
    set({Kind::MaxResolution, width, height});
}

bool Session::setVideoBandwidthEstimate(int minKbps, int maxKbps) {
    if (minKbps < -1 || maxKbps < -1 || (maxKbps >= 0 && minKbps > maxKbps)) return false;
    set({Kind::Bandwidth, minKbps, maxKbps});
    return true;
}

bool Session::setVideoMaxQuantization(int maxQp) {
    if (maxQp < -1 || maxQp > 63) return false;
    set({Kind::Quantization, maxQp});
    return true;
}

void Session::setLogLevel(int level) {
    set({Kind::LogLevel, level});
}

void Session::set(Message message) {
    const std::lock_guard lock(_mutex);
    // Copied here before the move below. _settings keeps just the latest message of each kind,
    // while the queue gets them all.
    _settings[message.kind] = message;
    _outgoing.push_back(std::move(message));
    _changed.notify_all();
}

void Session::queueLatest(Message message) {
    const std::lock_guard lock(_mutex);
    _outgoing.erase(std::remove_if(_outgoing.begin(), _outgoing.end(),
                                   [&](const auto& waiting) { return waiting.kind == message.kind; }),
                    _outgoing.end());
    _outgoing.push_back(std::move(message));
    _changed.notify_all();
}

void Session::pushMessage(const char* json) {
    const auto size = std::strlen(json);
    if (size > longestOffer) {
        _library.log(warning, "An offer of " + std::to_string(size) + " bytes is none");
        return;
    }
    const auto signal = readSignal(json);
    if (!signal) {
        _library.log(warning, "A signalling message of " + std::to_string(size) + " bytes can't be read");
        return;
    }
    if (signal->type == "offer") queueLatest({Kind::Offer, 0, 0, signal->data});
}

void Session::push(qdmmedialib::IVideoFrame* picture) {
    // Takes over the picture, which must be a Frame. It is declared before the lock, so that a
    // picture that is refused or replaced is freed after the lock is released. If the writer is
    // slow, only the newest picture waits.
    std::shared_ptr<Frame> frame(static_cast<Frame*>(picture));
    const std::lock_guard lock(_mutex);
    if (!_isStreamStarted || !_isConnected) return;
    _next.swap(frame);
    _changed.notify_all();
}

void Session::run() {
    for (bool isFirst = true;; isFirst = false) {
        const auto start = Clock::now();
        const bool wasStarted = runProgram(isFirst);
        {
            const std::lock_guard lock(_mutex);
            if (_isStopped) return;
        }
        endConnection();
        if (!wasStarted) {
            _library.reportError(qdmmedialib::fatalSessionError, "The media program can't be started");
            return reportEnd();
        }
        _library.log(error, "The media program has ended");
        // The first program is replaced even after a short life. Lives of 1 and 3 seconds end the
        // session, while lives of 1 and 60 seconds lead to a third program.
        if (!isFirst && Clock::now() - start < shortLife) {
            const std::lock_guard lock(_listeners);
            if (_listener) {
                _listener->onError(qdmmedialib::fatalSessionError, "The media program ends again and again");
            }
            return reportEnd();
        }
    }
}

void Session::endConnection() {
    {
        const std::lock_guard lock(_mutex);
        _isChannelOpen = false;
        // Both handle() and run() can get here for the same connection. The exchange lets just the
        // first of them report its end.
        if (!std::exchange(_isConnected, false)) return;
    }
    offerSink();
    const std::lock_guard lock(_listeners);
    if (_listener) _listener->onDisconnected();
}

bool Session::runProgram(bool isFirst) {
    int sockets[2], output[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets) != 0) return false;
    Channel channel(sockets[0]);
    if (pipe2(output, O_CLOEXEC) != 0) {
        close(sockets[1]);
        return false;
    }

    Launch program{{programName}, processIdentity()};
    program.program = ownExecutable().parent_path() / programName;
    program.isDetached = true;
    program.input = sockets[1];
    program.output = output[1];
    std::shared_ptr<HostProcess> process;
    const auto result = launch(program, process);
    // The program has its own copies of these ends. While ours stay open, its exit would not show
    // as the end of the output or of the channel.
    close(sockets[1]);
    close(output[1]);
    if (result != ERROR_SUCCESS) {
        close(output[0]);
        return false;
    }

    bool hasOffer;
    {
        const std::lock_guard lock(_mutex);
        // end() may have run during the launch, when _channel was still null and it had nothing to
        // close.
        if (_isStopped) channel.close();
        // Set before the writer starts, which returns as soon as _channel is not its own channel.
        _channel = &channel;
        if (!isFirst) {
            _outgoing.clear();
            for (const auto& [kind, setting] : _settings) _outgoing.push_back(setting);
            // The new program has no picture. While the screen does not change, no new one would come, so
            // send the last one again.
            _isFrameOnItsWay = false;
            if (!_next) _next = _sent;
        }
        // Can only be true for the first program: _settings never holds an offer.
        hasOffer = std::any_of(_outgoing.begin(), _outgoing.end(),
                               [](const auto& message) { return message.kind == Kind::Offer; });
    }
    // No offer is left that the new program could answer. Ask for a new one.
    if (!hasOffer) send("restart");

    std::thread writer([&] { write(channel); });
    read(channel, output[0]);
    {
        // The channel dies with this function, so _channel is cleared under the lock that end()
        // uses. The change also makes the writer return.
        const std::lock_guard lock(_mutex);
        _channel = nullptr;
        channel.close();
        _changed.notify_all();
    }
    writer.join();
    close(output[0]);
    // A program that hangs would stay on the customer's computer.
    process->terminate(1);
    return true;
}

void Session::write(Channel& channel) {
    std::unique_lock lock(_mutex);
    while (true) {
        // If picture A is on its way while B and C are pushed, C replaces B and goes out after
        // FrameTaken.
        const auto hasFrame = [&] { return _next && !_isFrameOnItsWay; };
        _changed.wait(lock, [&] { return _channel != &channel || !_outgoing.empty() || hasFrame(); });
        if (_channel != &channel) return;
        Message message;
        std::shared_ptr<Frame> frame;
        if (!_outgoing.empty()) {
            message = std::move(_outgoing.front());
            _outgoing.pop_front();
        } else {
            frame = std::exchange(_next, nullptr);
            // Keeps the picture memory alive while the program reads it. The message carries the
            // sizes and the file of that memory, not the pixels.
            _sent = frame;
            _isFrameOnItsWay = true;
            message = {Kind::Frame, frame->width, frame->height, {}, frame->pixels().file()};
        }
        lock.unlock();
        channel.send(message);
        lock.lock();
    }
}

void Session::read(Channel& channel, int output) {
    Lines lines(_library);
    pollfd sources[] = {{channel.socket(), POLLIN, 0}, {output, POLLIN, 0}};
    bool isAsked = false;
    while (true) {
        const int count = poll(sources, 2, longestSilenceMs);
        if (count < 0) continue;
        if (count == 0) {
            // The second silence in a row ends the loop, about 20 seconds after the last input.
            // Any input, even a line of output, starts the count again.
            if (std::exchange(isAsked, true)) break;
            queueLatest({Kind::SignOfLife});
            continue;
        }
        isAsked = false;
        // poll() skips a negative file. An ended output would otherwise wake it at once, again and
        // again, and a silence would never be noticed.
        if (sources[1].revents && !lines.read(output)) sources[1].fd = -1;
        if (!sources[0].revents) continue;
        const auto message = channel.receive();
        if (!message) break;
        handle(*message);
    }
    // Reads the last lines of the output, without waiting for more.
    pollfd rest{output, POLLIN, 0};
    while (poll(&rest, 1, 0) > 0 && lines.read(output)) {
    }
}

void Session::send(const char* type) {
    const std::lock_guard lock(_listeners);
    if (_network) _network->send(writeSignal({type, {}}).c_str());
}

void Session::handle(const Message& message) {
    const std::lock_guard lock(_listeners);
    // Holds _mutex for the change alone. The listener called next can then use
    // sendDataChannelMessage(), which takes it, and finds the new state.
    const auto setFlag = [&](bool Session::*flag, bool value) {
        const std::lock_guard state(_mutex);
        this->*flag = value;
    };
    switch (message.kind) {
        case Kind::Answer:
            if (_network) _network->send(writeSignal({"answer", message.text}).c_str());
            break;
        case Kind::Report:
            if (_network) _network->send(writeSignal({"periodicReport", message.text}).c_str());
            break;
        case Kind::Connected:
            setFlag(&Session::_isConnected, true);
            if (_listener) _listener->onConnected();
            offerSink();
            break;
        case Kind::Disconnected:
            // Comes before onDisconnected(), which endConnection() calls.
            if (_listener) _listener->onPeerDisconnected("technician");
            endConnection();
            break;
        case Kind::ChannelOpened:
            setFlag(&Session::_isChannelOpen, true);
            if (_listener) _listener->onDataChannelConnected();
            break;
        case Kind::ChannelClosed:
            setFlag(&Session::_isChannelOpen, false);
            if (_listener) _listener->onDataChannelClosed();
            break;
        case Kind::Message:
            if (_messages) _messages->onMessage(message.text.c_str());
            break;
        case Kind::FrameTaken: {
            const std::lock_guard state(_mutex);
            _isFrameOnItsWay = false;
            _changed.notify_all();
            break;
        }
        case Kind::Quality:
            if (_listener) _listener->onCallQuality(static_cast<std::uint8_t>(message.a));
            break;
        case Kind::Error:
            if (_listener) _listener->onError(static_cast<std::uint8_t>(message.a), message.text.c_str());
            break;
        case Kind::Log:
            _library.log(message.a, message.text);
            break;
        default:
            break;
    }
}

} // namespace platform::media
