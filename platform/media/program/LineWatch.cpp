#include "platform/media/program/LineWatch.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "api/transport/goog_cc_factory.h"
#include "rtc_base/time_utils.h"

using namespace webrtc;

namespace {

// What is lost on a line that is up is followed by something that is not.
constexpr auto shortestGap = TimeDelta::Millis(700);
// Until a packet's report is here; a line that is full keeps packets longer.
constexpr auto longestWay = TimeDelta::Millis(200);

} // namespace

struct LineWatch::State {
    bool isAway() const {
        const std::int64_t since = waitsSinceUs;
        return since != 0 && rtc::TimeMicros() - since > shortestGap.us();
    }

    std::function<void(bool)> onReturn;
    // Since when a packet has had no answer, by the library's clock; 0 when all have one.
    std::atomic<std::int64_t> waitsSinceUs = 0;
};

class LineWatch::Controller final : public NetworkControllerInterface {
public:
    Controller(std::unique_ptr<NetworkControllerInterface> own, std::shared_ptr<State> state,
               const TargetRateConstraints& limits)
        : _own(std::move(own)), _state(std::move(state)), _limits(limits) {
        _state->waitsSinceUs = 0;
    }

    NetworkControlUpdate OnSentPacket(SentPacket packet) override {
        _lastSent = packet.sequence_number;
        if (_state->waitsSinceUs == 0) {
            _state->waitsSinceUs = rtc::TimeMicros();
            _expected = _lastSent;
        }
        return _own->OnSentPacket(packet);
    }
    NetworkControlUpdate OnTransportPacketsFeedback(TransportPacketsFeedback report) override {
        std::int64_t firstArrived = -1, lastArrived = -1;
        auto way = TimeDelta::Zero();
        bool isFull = false;
        for (const auto& packet : report.packet_feedbacks) {
            if (packet.IsReceived()) {
                if (firstArrived < 0) firstArrived = packet.sent_packet.sequence_number;
                lastArrived = std::max(lastArrived, packet.sent_packet.sequence_number);
                way = report.feedback_time - packet.sent_packet.send_time;
            } else {
                isFull = true;
            }
        }
        if (lastArrived >= 0) {
            // A browser does not always report what was lost before.
            const bool isBack = _state->isAway(), hasLost = firstArrived > _expected;
            _state->waitsSinceUs = lastArrived < _lastSent ? rtc::TimeMicros() : 0;
            _expected = lastArrived + 1;
            if (isBack) _state->onReturn(hasLost);
        }
        isFull |= way > longestWay;
        const auto time = report.feedback_time;
        return withoutCollapse(_own->OnTransportPacketsFeedback(std::move(report)), isFull, time);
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
        // Whenever a picture follows a rest, the library would try the line with 75 KB. A thin one needs 4 s
        // for them, and loses the picture. The line is tried at other times too.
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
    // At the least delay the library goes down to what has arrived of late. After a still picture that is
    // next to nothing, and a minute goes by until a good line is used again.
    NetworkControlUpdate withoutCollapse(NetworkControlUpdate update, bool isFull, Timestamp time) {
        if (!update.target_rate) return update;
        const auto least = std::min(std::exchange(_rate, update.target_rate->target_rate) / 2,
                                    _limits.max_data_rate.value_or(DataRate::PlusInfinity()));
        if (isFull || _rate >= least) return update;
        auto limits = _limits;
        limits.at_time = time;
        limits.starting_rate = _rate = least;
        auto better = _own->OnTargetRateConstraints(limits);
        if (!better.target_rate) return update;
        better.probe_cluster_configs.insert(better.probe_cluster_configs.begin(),
                                            update.probe_cluster_configs.begin(),
                                            update.probe_cluster_configs.end());
        return better;
    }

    const std::unique_ptr<NetworkControllerInterface> _own;
    const std::shared_ptr<State> _state;
    // By the library's numbers.
    std::int64_t _lastSent = -1;
    // The first that has had no answer.
    std::int64_t _expected = 0;
    TargetRateConstraints _limits;
    DataRate _rate = DataRate::Zero();
};

class LineWatch::Controllers final : public NetworkControllerFactoryInterface {
public:
    explicit Controllers(std::shared_ptr<State> state) : _state(std::move(state)) {}

    std::unique_ptr<NetworkControllerInterface> Create(NetworkControllerConfig settings) override {
        return std::make_unique<Controller>(_own.Create(settings), _state, settings.constraints);
    }
    TimeDelta GetProcessInterval() const override { return _own.GetProcessInterval(); }

private:
    GoogCcNetworkControllerFactory _own;
    const std::shared_ptr<State> _state;
};

LineWatch::LineWatch(std::function<void(bool)> onReturn) : _state(std::make_shared<State>()) {
    _state->onReturn = std::move(onReturn);
}

std::unique_ptr<NetworkControllerFactoryInterface> LineWatch::makeControllers() const {
    return std::make_unique<Controllers>(_state);
}

bool LineWatch::isAway() const {
    return _state->isAway();
}

void LineWatch::forget() {
    _state->waitsSinceUs = 0;
}
