#include "platform/media/program/Technician.h"

#include <algorithm>

#include "api/stats/rtcstats_objects.h"
#include "pc/session_description.h"
#include "platform/media/program/AnswerText.h"

using platform::media::Kind;
using webrtc::PeerConnectionInterface;

namespace {

constexpr int lookIntervalMs = 5000;
// Report every half a minute.
constexpr int looksToReport = 6;
constexpr int warning = 2;
constexpr int fatalSessionError = 8;

// The library reports results through reference-counted observers. Their classes can't be final.
struct Created : webrtc::CreateSessionDescriptionObserver {
    using Done = std::function<void(std::unique_ptr<webrtc::SessionDescriptionInterface>, webrtc::RTCError)>;

    explicit Created(Done done) : done(std::move(done)) {}
    void OnSuccess(webrtc::SessionDescriptionInterface* description) override {
        done(std::unique_ptr<webrtc::SessionDescriptionInterface>(description), webrtc::RTCError::OK());
    }
    void OnFailure(webrtc::RTCError error) override { done(nullptr, std::move(error)); }

    const Done done;
};

struct Applied : webrtc::SetRemoteDescriptionObserverInterface, webrtc::SetLocalDescriptionObserverInterface {
    using Done = std::function<void(webrtc::RTCError)>;

    explicit Applied(Done done) : done(std::move(done)) {}
    void OnSetRemoteDescriptionComplete(webrtc::RTCError error) override { done(std::move(error)); }
    void OnSetLocalDescriptionComplete(webrtc::RTCError error) override { done(std::move(error)); }

    const Done done;
};

struct Looked : webrtc::RTCStatsCollectorCallback {
    using Done = std::function<void(const webrtc::RTCStatsReport&)>;

    explicit Looked(Done done) : done(std::move(done)) {}
    void OnStatsDelivered(const rtc::scoped_refptr<const webrtc::RTCStatsReport>& report) override {
        done(*report);
    }

    const Done done;
};

// Refuses offers with "a=setup:holdconn" and with a negative message size. No browser sends these. The
// library accepts both and then crashes.
bool isUsual(const webrtc::SessionDescriptionInterface& offer) {
    const auto& transports = offer.description()->transport_infos();
    const auto& contents = offer.description()->contents();
    return std::none_of(transports.begin(), transports.end(),
                        [](const auto& transport) {
                            return transport.description.connection_role == cricket::CONNECTIONROLE_HOLDCONN;
                        }) &&
           std::none_of(contents.begin(), contents.end(), [](const auto& content) {
               const auto* const channel = content.media_description()->as_sctp();
               return channel && channel->max_message_size() < 0;
           });
}

// Removes bitrates from the offer: the line decides, and some values crash the library.
void forgetBitrates(webrtc::SessionDescriptionInterface& offer) {
    for (auto& content : offer.description()->contents()) {
        auto* const video = content.media_description()->as_video();
        if (!video) continue;
        auto codecs = video->codecs();
        for (auto& codec : codecs) {
            for (const auto* const name :
                 {"x-google-min-bitrate", "x-google-start-bitrate", "x-google-max-bitrate"})
                codec.RemoveParam(name);
        }
        video->set_codecs(codecs);
    }
}

} // namespace

Technician::Technician(webrtc::PeerConnectionFactoryInterface& factory,
                       rtc::scoped_refptr<webrtc::VideoTrackInterface> screen,
                       const platform::media::SessionSettings& settings,
                       webrtc::PeerConnectionDependencies dependencies, Tell tell)
    : _screen(std::move(screen)), _settings(settings), _tell(std::move(tell)) {
    dependencies.observer = this;
    PeerConnectionInterface::RTCConfiguration configuration;
    // By default, the library fills the line up to 100 kbit/s with repeated data while the picture moves.
    configuration.screencast_min_bitrate = 0;
    auto result = factory.CreatePeerConnectionOrError(configuration, std::move(dependencies));
    if (result.ok()) {
        _connection = result.MoveValue();
    } else {
        refuse("No connection", result.error());
    }
}

Technician::~Technician() {
    if (_channel) _channel->UnregisterObserver();
    if (_connection) _connection->Close();
    setConnected(false);
}

void Technician::refuse(const std::string& what, const webrtc::RTCError& error) {
    _tell({Kind::Log, warning, 0, what + ": " + error.message()});
}

void Technician::later(std::function<void()> task, int milliseconds) {
    rtc::Thread::Current()->PostDelayedTask(webrtc::SafeTask(_safety.flag(), std::move(task)),
                                            webrtc::TimeDelta::Millis(milliseconds));
}

void Technician::answer(const std::string& offer) {
    if (!_connection) return;
    _offer = offer;
    webrtc::SdpParseError error;
    auto description = webrtc::CreateSessionDescription(webrtc::SdpType::kOffer, offer, &error);
    if (!description) {
        _tell({Kind::Log, warning, 0, "An offer can't be read: " + error.description});
        return;
    }
    if (!isUsual(*description)) {
        _tell({Kind::Log, warning, 0, "An offer was refused: no browser makes such ones"});
        return;
    }
    forgetBitrates(*description);
    const auto isAlive = _safety.flag();
    _connection->SetRemoteDescription(std::move(description),
                                      rtc::make_ref_counted<Applied>([this, isAlive](webrtc::RTCError error) {
                                          if (!isAlive->alive()) return;
                                          if (error.ok()) {
                                              describe();
                                          } else {
                                              refuse("An offer was refused", error);
                                          }
                                      }));
}

void Technician::describe() {
    // Add the track after the offer, so that it takes the place that the browser has offered.
    auto added = _connection->AddTrack(_screen, {"screen"});
    if (!added.ok()) return refuse("The screen can't be sent", added.error());
    _sender = added.MoveValue();
    auto parameters = _sender->GetParameters();
    // Keeps the size of the text. On a slow line, there are fewer pictures instead.
    parameters.degradation_preference = webrtc::DegradationPreference::MAINTAIN_RESOLUTION;
    _sender->SetParameters(parameters);

    const auto isAlive = _safety.flag();
    const auto applied = rtc::make_ref_counted<Applied>([this, isAlive](webrtc::RTCError error) {
        if (isAlive->alive() && !error.ok()) refuse("The answer was refused", error);
    });
    const auto created = rtc::make_ref_counted<Created>([=, this](auto description, webrtc::RTCError error) {
        if (!isAlive->alive()) return;
        if (!description) return refuse("No answer", error);
        _connection->SetLocalDescription(std::move(description), applied);
    });
    _connection->CreateAnswer(created.get(), {});
}

void Technician::OnIceGatheringChange(PeerConnectionInterface::IceGatheringState state) {
    if (state != PeerConnectionInterface::kIceGatheringComplete || std::exchange(_isAnswered, true)) return;
    std::string text;
    _connection->local_description()->ToString(&text);
    if (_settings.blocksPrivateAddresses && !_settings.isLocal) text = withoutPrivateAddresses(text);
    _tell({Kind::Answer, 0, 0, withOfferNamed(text, _offer)});
    later(
        [this] {
            if (_wasConnected) return;
            _tell({Kind::Error, fatalSessionError, 0, "Ice connection failed. (stuck in checking state)"});
        },
        _settings.iceTimeoutMs);
}

void Technician::OnConnectionChange(PeerConnectionInterface::PeerConnectionState state) {
    using State = PeerConnectionInterface::PeerConnectionState;
    if (state == State::kConnected) setConnected(true);
    if (state == State::kFailed || state == State::kClosed) setConnected(false);
}

void Technician::setConnected(bool isConnected) {
    if (isConnected == std::exchange(_isConnected, isConnected)) return;
    if (isConnected) limitPictures();
    _tell({isConnected ? Kind::Connected : Kind::Disconnected});
    _wasConnected |= isConnected;
}

void Technician::OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface> opened) {
    if (_channel) _channel->UnregisterObserver();
    _channel = std::move(opened);
    _channel->RegisterObserver(this);
    OnStateChange();
}

void Technician::OnStateChange() {
    if (_channel->state() == webrtc::DataChannelInterface::kOpen) {
        _tell({Kind::ChannelOpened});
        // The page gets the quality over this channel.
        watch();
    }
    if (_channel->state() == webrtc::DataChannelInterface::kClosed) {
        _tell({Kind::ChannelClosed});
        // A closed page ends its channel at once. The connection itself would take 15 seconds.
        setConnected(false);
    }
}

void Technician::OnMessage(const webrtc::DataBuffer& buffer) {
    _tell({Kind::Message, 0, 0, std::string(buffer.data.data<char>(), buffer.size())});
}

void Technician::send(const std::string& text) {
    if (_channel) _channel->Send(webrtc::DataBuffer(text));
}

void Technician::setBandwidth(int least, int most) {
    if (!_connection) return;
    // People enter these values, so bring them into the possible range.
    constexpr int usualLeast = 120, usualMost = 20'000, limit = 2'000'000;
    least = std::min(least, limit);
    most = std::clamp(most >= 0 ? most : usualMost, std::max(least, 1), limit);
    webrtc::BitrateSettings rates;
    // With a lower minimum, the library would stay there for minutes after a line was slow.
    rates.min_bitrate_bps = (least >= 0 ? least : std::min(usualLeast, most)) * 1000;
    rates.max_bitrate_bps = most * 1000;
    // The library's default of 300,000 would mean a blurred picture for seconds.
    rates.start_bitrate_bps =
        std::clamp(4'000'000, rates.min_bitrate_bps.value_or(0), *rates.max_bitrate_bps);
    _connection->SetBitrate(rates);
    _mostBitsPerSecond = *rates.max_bitrate_bps;
    limitPictures();
}

void Technician::limitPictures() {
    if (!_sender) return;
    auto parameters = _sender->GetParameters();
    // There are no encodings before the connection is complete.
    for (auto& encoding : parameters.encodings) encoding.max_bitrate_bps = _mostBitsPerSecond;
    _sender->SetParameters(parameters);
}

void Technician::watch() {
    const auto isAlive = _safety.flag();
    _connection->GetStats(rtc::make_ref_counted<Looked>([this, isAlive](const auto& report) {
                              if (isAlive->alive()) checkConnection(report);
                          }).get());
    later([this] { watch(); }, lookIntervalMs);
}

void Technician::checkConnection(const webrtc::RTCStatsReport& report) {
    if (!_isConnected) return;
    double roundTrip = 0, lost = 0;
    for (const auto* const pair : report.GetStatsOfType<webrtc::RTCIceCandidatePairStats>()) {
        if (pair->nominated.ValueOrDefault(false))
            roundTrip = pair->current_round_trip_time.ValueOrDefault(0);
    }
    for (const auto* const stream : report.GetStatsOfType<webrtc::RTCRemoteInboundRtpStreamStats>()) {
        lost = std::max(lost, stream->fraction_lost.ValueOrDefault(0));
    }
    const int quality = roundTrip > 0.5 || lost > 0.08 ? 1 : roundTrip > 0.2 || lost > 0.02 ? 2 : 3;
    if (quality != std::exchange(_quality, quality)) _tell({Kind::Quality, quality});
    if (_settings.sendsReports && ++_looks % looksToReport == 0) {
        _tell({Kind::Report, 0, 0,
               "{\"roundTripMs\":" + std::to_string(static_cast<int>(roundTrip * 1000)) +
                   ",\"lostPercent\":" + std::to_string(static_cast<int>(lost * 100)) + "}"});
    }
}
