#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "api/peer_connection_interface.h"
#include "api/task_queue/pending_task_safety_flag.h"
#include "platform/media/Channel.h"
#include "rtc_base/thread.h"

// The connection with one browser, from its offer to its end. Lives on the library's signalling thread, which
// must never wait for the library.
class Technician final : public webrtc::PeerConnectionObserver, public webrtc::DataChannelObserver {
public:
    using Tell = std::function<void(platform::media::Message)>;

    Technician(webrtc::PeerConnectionFactoryInterface& factory,
               rtc::scoped_refptr<webrtc::VideoTrackInterface> screen,
               const platform::media::SessionSettings& settings,
               webrtc::PeerConnectionDependencies dependencies, Tell tell);
    ~Technician() override;

    // Sends an answer with all addresses, or logs the failure.
    void answer(const std::string& offer);
    void send(const std::string& text);
    // In kbit/s. With -1 the library decides.
    void setBandwidth(int least, int most);

private:
    void OnSignalingChange(webrtc::PeerConnectionInterface::SignalingState) override {}
    void OnIceCandidate(const webrtc::IceCandidateInterface*) override {}
    void OnIceGatheringChange(webrtc::PeerConnectionInterface::IceGatheringState state) override;
    void OnConnectionChange(webrtc::PeerConnectionInterface::PeerConnectionState state) override;
    void OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface> opened) override;
    void OnStateChange() override;
    void OnMessage(const webrtc::DataBuffer& buffer) override;

    void describe();
    // Sets the line's limit as the only one. The library's own limit for a picture is far too low for a good
    // line.
    void limitPictures();
    void refuse(const std::string& what, const webrtc::RTCError& error);
    void setConnected(bool isConnected);
    void watch();
    void checkConnection(const webrtc::RTCStatsReport& report);
    void later(std::function<void()> task, int milliseconds);

    const rtc::scoped_refptr<webrtc::VideoTrackInterface> _screen;
    const platform::media::SessionSettings _settings;
    const Tell _tell;
    std::string _offer;
    rtc::scoped_refptr<webrtc::PeerConnectionInterface> _connection;
    rtc::scoped_refptr<webrtc::RtpSenderInterface> _sender;
    rtc::scoped_refptr<webrtc::DataChannelInterface> _channel;
    int _mostBitsPerSecond = 0;
    bool _isAnswered = false;
    bool _wasConnected = false;
    bool _isConnected = false;
    int _quality = 0;
    int _looks = 0;
    // The last member, so it is destroyed first. Pending tasks then know that this object is gone.
    webrtc::ScopedTaskSafety _safety;
};
