#include "platform/media/program/Bandwidth.h"

#include <algorithm>
#include <utility>

#include "api/transport/goog_cc_factory.h"

using namespace webrtc;

namespace {

// The time until a packet is confirmed. On a busy line it takes longer.
constexpr auto longestWay = TimeDelta::Millis(200);

class Controller final : public NetworkControllerInterface {
public:
    Controller(std::unique_ptr<NetworkControllerInterface> own, Sending& sending,
               const TargetRateConstraints& limits)
        : _own(std::move(own)),
          _sending(sending),
          _limits(limits),
          _start(limits.starting_rate.value_or(DataRate::Zero())) {
        _sending.forgetLine();
    }

    NetworkControlUpdate OnSentPacket(SentPacket packet) override {
        _sending.onPacketSent(packet.sequence_number);
        return _own->OnSentPacket(packet);
    }
    NetworkControlUpdate OnTransportPacketsFeedback(TransportPacketsFeedback report) override {
        std::int64_t firstArrived = -1, lastArrived = -1;
        auto way = TimeDelta::Zero();
        bool hasLost = false, isTrialOver = false;
        for (const auto& packet : report.packet_feedbacks) {
            const bool isTrial =
                packet.sent_packet.pacing_info.probe_cluster_id != PacedPacketInfo::kNotAProbe;
            isTrialOver |= std::exchange(_isTrial, isTrial) && !isTrial;
            if (packet.IsReceived()) {
                if (firstArrived < 0) firstArrived = packet.sent_packet.sequence_number;
                lastArrived = std::max(lastArrived, packet.sent_packet.sequence_number);
                way = report.feedback_time - packet.sent_packet.send_time;
            } else {
                hasLost = true;
            }
        }
        const bool isFull = hasLost || way > longestWay;
        const bool isBack = lastArrived >= 0 && _sending.onPacketsArrived(firstArrived, lastArrived, hasLost);
        const auto time = report.feedback_time;
        const auto before = _rate;
        auto update = _own->OnTransportPacketsFeedback(std::move(report));
        if (update.target_rate) _rate = update.target_rate->target_rate;
        if (isBack) {
            // Packets lost while the line was down say nothing about its bandwidth.
            update = withRate(before, std::move(update), time);
        } else if (!isFull && _rate < before / 2) {
            // After the smallest delay, the library reduces the rate to what has arrived lately. After a
            // still picture this is almost nothing, and a good line would be slow for a minute.
            update = withRate(before / 2, std::move(update), time);
        }
        return isTrialOver ? untilKnown(std::move(update), isFull, time) : update;
    }

    NetworkControlUpdate OnNetworkAvailability(NetworkAvailability about) override {
        return _own->OnNetworkAvailability(about);
    }
    NetworkControlUpdate OnNetworkRouteChange(NetworkRouteChange about) override {
        return _own->OnNetworkRouteChange(about);
    }
    NetworkControlUpdate OnProcessInterval(ProcessInterval about) override {
        return _own->OnProcessInterval(about);
    }
    NetworkControlUpdate OnRemoteBitrateReport(RemoteBitrateReport about) override {
        return _own->OnRemoteBitrateReport(about);
    }
    NetworkControlUpdate OnRoundTripTimeUpdate(RoundTripTimeUpdate about) override {
        return _own->OnRoundTripTimeUpdate(about);
    }
    NetworkControlUpdate OnReceivedPacket(ReceivedPacket about) override {
        return _own->OnReceivedPacket(about);
    }
    NetworkControlUpdate OnStreamsConfig(StreamsConfig about) override {
        auto update = _own->OnStreamsConfig(about);
        // After each pause, the library would test the line with 75 KB. On a slow line this takes 4 s and
        // delays the picture. The line is also tested at other times.
        update.probe_cluster_configs.clear();
        return update;
    }
    NetworkControlUpdate OnTargetRateConstraints(TargetRateConstraints about) override {
        _limits = about;
        return _own->OnTargetRateConstraints(about);
    }
    NetworkControlUpdate OnTransportLossReport(TransportLossReport about) override {
        return _own->OnTransportLossReport(about);
    }
    NetworkControlUpdate OnNetworkStateEstimate(NetworkStateEstimate about) override {
        return _own->OnNetworkStateEstimate(about);
    }

private:
    // The first packets measure the bandwidth. A busy browser reads them all at once, which gives no result,
    // and the library would need 15 seconds to find the right rate. So the test is repeated.
    NetworkControlUpdate untilKnown(NetworkControlUpdate update, bool isFull, Timestamp time) {
        if (isFull || _rate >= _start * 2) _trialsLeft = 0;
        if (_trialsLeft == 0) return update;
        --_trialsLeft;
        NetworkRouteChange line;
        line.at_time = time;
        line.constraints = _limits;
        line.constraints.at_time = time;
        line.constraints.starting_rate = _start;
        return _own->OnNetworkRouteChange(line);
    }

    NetworkControlUpdate withRate(DataRate rate, NetworkControlUpdate update, Timestamp time) {
        auto limits = _limits;
        limits.at_time = time;
        limits.starting_rate = _rate =
            std::min(rate, _limits.max_data_rate.value_or(DataRate::PlusInfinity()));
        auto better = _own->OnTargetRateConstraints(limits);
        if (!better.target_rate) return update;
        better.probe_cluster_configs.insert(better.probe_cluster_configs.begin(),
                                            update.probe_cluster_configs.begin(),
                                            update.probe_cluster_configs.end());
        return better;
    }

    const std::unique_ptr<NetworkControllerInterface> _own;
    Sending& _sending;
    TargetRateConstraints _limits;
    const DataRate _start;
    DataRate _rate = _start;
    bool _isTrial = false;
    int _trialsLeft = 3;
};

class Controllers final : public NetworkControllerFactoryInterface {
public:
    explicit Controllers(Sending& sending) : _sending(sending) {}

    std::unique_ptr<NetworkControllerInterface> Create(NetworkControllerConfig settings) override {
        return std::make_unique<Controller>(_own.Create(settings), _sending, settings.constraints);
    }
    TimeDelta GetProcessInterval() const override { return _own.GetProcessInterval(); }

private:
    GoogCcNetworkControllerFactory _own;
    Sending& _sending;
};

} // namespace

std::unique_ptr<NetworkControllerFactoryInterface> makeBandwidthControl(Sending& sending) {
    return std::make_unique<Controllers>(sending);
}
