#pragma once

#include <deque>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"

namespace extension {
class IEnvironment;
}
namespace network {
class INetworkFactory;
}

namespace solvane::service {

// Tells the monitoring server of errors of the logger process, which otherwise sends the telemetry. Lives on
// the main thread.
//
// An event that the server does not accept waits for another try. The pauses between the tries get longer, so
// that a long outage ends with few requests.
class DirectFoundationLogSender final {
public:
    // The parameters must outlive the object.
    DirectFoundationLogSender(extension::IEnvironment& environment, const common::IParams& params,
                              std::unique_ptr<common::ITaskQueue> queue);
    ~DirectFoundationLogSender();

    void send(const std::string& message);

private:
    // The body of a request with one event; empty when there is no way to write it.
    std::string buildRecordsJson(const std::string& message) const;
    void sendNext();
    void onAnswer(unsigned status, const std::string& body);
    void keep(const std::string& body);

    common::Logger _logger{"DirectFoundationLogSender"};
    const std::weak_ptr<network::INetworkFactory> _networkFactory;
    const common::IParams& _params;
    const std::unique_ptr<common::ITaskQueue> _queue;
    // Lets an answer see that the sender has been destroyed.
    const std::shared_ptr<const bool> _lifetime = std::make_shared<bool>();

    const std::string _apiKey;
    const std::string _monitoringUrl;
    const std::string _computerId;
    const std::string _installationId;
    const std::string _component;

    std::deque<std::string> _unsent;
    // A request is on its way, or the next one waits for its time.
    bool _isBusy = false;
    std::int64_t _retryMs;
};

} // namespace solvane::service
