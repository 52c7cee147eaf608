// The media program: the part of the media library that does the work. The client starts it with a socket as
// the standard input. It ends together with the client.

#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "api/audio_codecs/builtin_audio_decoder_factory.h"
#include "api/audio_codecs/builtin_audio_encoder_factory.h"
#include "api/call/call_factory_interface.h"
#include "api/rtc_event_log/rtc_event_log_factory.h"
#include "api/task_queue/default_task_queue_factory.h"
#include "api/transport/field_trial_based_config.h"
#include "api/video_codecs/builtin_video_decoder_factory.h"
#include "media/engine/webrtc_media_engine.h"
#include "modules/audio_device/include/audio_device.h"
#include "modules/audio_processing/include/audio_processing.h"
#include "p2p/base/basic_packet_socket_factory.h"
#include "p2p/client/basic_port_allocator.h"
#include "platform/media/program/Bandwidth.h"
#include "platform/media/program/Encoders.h"
#include "platform/media/program/Screen.h"
#include "platform/media/program/Technician.h"
#include "rtc_base/logging.h"
#include "rtc_base/network.h"
#include "rtc_base/ssl_adapter.h"
#include "system_wrappers/include/field_trial.h"

using platform::media::Channel;
using platform::media::Kind;
using platform::media::Message;
using platform::media::SessionSettings;

namespace {

// Sends the library's log lines to the client.
class Log final : public rtc::LogSink {
public:
    explicit Log(Channel& channel) : _channel(channel) { rtc::LogMessage::LogToDebug(rtc::LS_NONE); }
    ~Log() override { rtc::LogMessage::RemoveLogToStream(this); }

    void setLevel(int level) {
        rtc::LogMessage::RemoveLogToStream(this);
        if (level < rtc::LS_NONE) {
            rtc::LogMessage::AddLogToStream(this, static_cast<rtc::LoggingSeverity>(std::max(level, 0)));
        }
    }

    void OnLogMessage(const std::string& line, rtc::LoggingSeverity severity) override {
        _channel.send({Kind::Log, severity, 0, line.substr(0, line.find_last_not_of("\r\n") + 1)});
    }
    void OnLogMessage(const std::string& line) override { OnLogMessage(line, rtc::LS_INFO); }

private:
    Channel& _channel;
};

class ProxyPassword final : public rtc::CryptStringImpl {
public:
    explicit ProxyPassword(std::string text) : _text(std::move(text)) {}

    size_t GetLength() const override { return _text.size(); }
    void CopyTo(char* target, bool hasEnd) const override {
        std::memcpy(target, _text.c_str(), _text.size() + hasEnd);
    }
    std::string UrlEncode() const override { return _text; }
    CryptStringImpl* Copy() const override { return new ProxyPassword(_text); }
    void CopyRawTo(std::vector<unsigned char>* target) const override {
        target->assign(_text.begin(), _text.end());
    }

private:
    const std::string _text;
};

struct Proxy {
    explicit Proxy(const Message& message) {
        const char* part = message.text.c_str();
        address = rtc::SocketAddress(part, message.a);
        user = part += std::strlen(part) + 1;
        password = part + std::strlen(part) + 1;
    }

    rtc::SocketAddress address;
    std::string user;
    std::string password;
};

// The WebRTC library with its threads, and the connection with one browser.
class Media {
public:
    Media(Channel& channel, const SessionSettings& settings, std::optional<Proxy> proxy)
        : _channel(channel), _settings(settings), _proxy(std::move(proxy)) {
        for (auto* const thread : {_network.get(), _worker.get(), _signalling.get()}) thread->Start();
        _factory = makeFactory();
        webrtc::PeerConnectionFactoryInterface::Options options;
        // By default, the library ignores the adapter of the computer itself.
        if (settings.isLocal) options.network_ignore_mask = ~rtc::ADAPTER_TYPE_LOOPBACK;
        _factory->SetOptions(options);
        _screen = rtc::make_ref_counted<Screen>(_sending, [this] { _channel.send({Kind::FrameTaken}); });
        _track = _factory->CreateVideoTrack("screen", _screen.get());
        _track->set_content_hint(webrtc::VideoTrackInterface::ContentHint::kText);
    }
    ~Media() {
        _signalling->BlockingCall([this] { _technician = nullptr; });
        _track = nullptr;
        _screen = nullptr;
        _factory = nullptr;
    }

    void handle(const Message& message) {
        switch (message.kind) {
            case Kind::Frame:
                _screen->show(message.file, message.a, message.b);
                break;
            case Kind::Stream:
                _screen->setStarted(message.a != 0);
                break;
            case Kind::MaxResolution:
                _screen->setMaxResolution(message.a, message.b);
                break;
            case Kind::Quantization:
                setMostQuantization(message.a);
                break;
            default:
                // Read the next message only after this one is handled. A sender that is too fast then has to
                // wait.
                _signalling->BlockingCall([&] { handleSignal(message); });
        }
    }

private:
    rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> makeFactory() {
        webrtc::PeerConnectionFactoryDependencies parts;
        parts.network_thread = _network.get();
        parts.worker_thread = _worker.get();
        parts.signaling_thread = _signalling.get();
        parts.task_queue_factory = webrtc::CreateDefaultTaskQueueFactory();
        parts.call_factory = webrtc::CreateCallFactory();
        parts.event_log_factory =
            std::make_unique<webrtc::RtcEventLogFactory>(parts.task_queue_factory.get());
        parts.network_controller_factory = makeBandwidthControl(_sending);
        parts.trials = std::make_unique<webrtc::FieldTrialBasedConfig>();

        cricket::MediaEngineDependencies media;
        media.task_queue_factory = parts.task_queue_factory.get();
        // The module must be made and destroyed on the worker thread.
        media.adm = _worker->BlockingCall([&] {
            return webrtc::AudioDeviceModule::Create(webrtc::AudioDeviceModule::kDummyAudio,
                                                     media.task_queue_factory);
        });
        media.audio_encoder_factory = webrtc::CreateBuiltinAudioEncoderFactory();
        media.audio_decoder_factory = webrtc::CreateBuiltinAudioDecoderFactory();
        media.audio_processing = webrtc::AudioProcessingBuilder().Create();
        media.video_encoder_factory = makeEncoders(_sending);
        media.video_decoder_factory = webrtc::CreateBuiltinVideoDecoderFactory();
        media.trials = parts.trials.get();
        parts.media_engine = cricket::CreateMediaEngine(std::move(media));
        return webrtc::CreateModularPeerConnectionFactory(std::move(parts));
    }

    void handleSignal(const Message& message) {
        switch (message.kind) {
            case Kind::Offer:
                connect(message.text);
                break;
            case Kind::SignOfLife:
                _channel.send(message);
                break;
            case Kind::Send:
                if (_technician) _technician->send(message.text);
                break;
            case Kind::Bandwidth:
                _leastBandwidth = message.a;
                _mostBandwidth = message.b;
                if (_technician) _technician->setBandwidth(_leastBandwidth, _mostBandwidth);
                break;
            default:
                break;
        }
    }

    // The last offer counts. It can come from a reloaded page, or from another technician.
    void connect(const std::string& offer) {
        _technician = nullptr;
        webrtc::PeerConnectionDependencies dependencies(nullptr);
        if (_proxy) dependencies.allocator = makeAllocator();
        _technician = std::make_unique<Technician>(*_factory, _track, _settings, std::move(dependencies),
                                                   [this](const Message& message) {
                                                       _channel.send(message);
                                                       if (message.kind == Kind::Connected)
                                                           _screen->refresh();
                                                       if (message.kind == Kind::Disconnected)
                                                           _sending.forgetLine();
                                                   });
        _technician->setBandwidth(_leastBandwidth, _mostBandwidth);
        _technician->answer(offer);
    }

    // Only the library's own allocator supports proxies. Pictures over UDP don't use the proxy.
    std::unique_ptr<cricket::PortAllocator> makeAllocator() {
        return _network->BlockingCall([this]() -> std::unique_ptr<cricket::PortAllocator> {
            if (!_networks) {
                _networks = std::make_unique<rtc::BasicNetworkManager>(_network->socketserver());
                _sockets = std::make_unique<rtc::BasicPacketSocketFactory>(_network->socketserver());
            }
            auto allocator = std::make_unique<cricket::BasicPortAllocator>(_networks.get(), _sockets.get());
            if (_settings.isLocal) allocator->SetNetworkIgnoreMask(~rtc::ADAPTER_TYPE_LOOPBACK);
            rtc::ProxyInfo proxy;
            proxy.type = rtc::PROXY_HTTPS;
            proxy.address = _proxy->address;
            proxy.username = _proxy->user;
            proxy.password = rtc::CryptString(ProxyPassword(_proxy->password));
            allocator->set_proxy("", proxy);
            return allocator;
        });
    }

    Channel& _channel;
    const SessionSettings _settings;
    const std::optional<Proxy> _proxy;
    Sending _sending{_settings.resendRate, [this] { _screen->refresh(); }};
    const std::unique_ptr<rtc::Thread> _network = rtc::Thread::CreateWithSocketServer();
    const std::unique_ptr<rtc::Thread> _worker = rtc::Thread::Create();
    const std::unique_ptr<rtc::Thread> _signalling = rtc::Thread::Create();
    std::unique_ptr<rtc::NetworkManager> _networks;
    std::unique_ptr<rtc::PacketSocketFactory> _sockets;
    rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> _factory;
    rtc::scoped_refptr<Screen> _screen;
    rtc::scoped_refptr<webrtc::VideoTrackInterface> _track;

    // Used on the signalling thread.
    std::unique_ptr<Technician> _technician;
    int _leastBandwidth = -1;
    int _mostBandwidth = -1;
};

} // namespace

int main() {
    int type = 0;
    socklen_t size = sizeof type;
    if (getsockopt(STDIN_FILENO, SOL_SOCKET, SO_TYPE, &type, &size) != 0) {
        std::fputs("Sends the pictures of a support session. The client starts it.\n", stderr);
        return 2;
    }
    setvbuf(stdout, nullptr, _IOLBF, 0);
    Channel channel(STDIN_FILENO);
    Log log(channel);

    SessionSettings settings{};
    std::string trials;
    std::optional<Proxy> proxy;
    std::optional<Media> media;
    while (const auto message = channel.receive()) {
        switch (message->kind) {
            // These two messages come first.
            case Kind::Session:
                std::memcpy(&settings, message->text.data(), sizeof settings);
                break;
            case Kind::Proxy:
                proxy.emplace(*message);
                break;
            case Kind::LogLevel:
                log.setLevel(message->a);
                break;
            default:
                if (!media) {
                    // The library keeps this pointer. The second option is needed for makeBandwidthControl.
                    // With the third one, a picture is sent at once if the line can take it within 40 ms, and
                    // otherwise packet by packet.
                    trials =
                        "WebRTC-IPv6Default/Disabled/WebRTC-Bwe-InjectedCongestionController/Enabled/"
                        "WebRTC-BurstyPacer/burst:40ms/";
                    if (settings.minimizesDelay) trials += "WebRTC-ForceSendPlayoutDelay/min_ms:0,max_ms:0/";
                    webrtc::field_trial::InitFieldTrialsFromString(trials.c_str());
                    rtc::InitializeSSL();
                    media.emplace(channel, settings, std::move(proxy));
                }
                media->handle(*message);
        }
    }
    // Don't wait for the library to shut down.
    std::fflush(nullptr);
    _exit(0);
}
