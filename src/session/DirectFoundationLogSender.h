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

// Tells the monitoring server what is wrong with the ordinary road to it, the logger process, on a road of
// its own. Lives on the main thread.
//
// What the server doesn't take waits. It is tried again ever less often, however much comes in meanwhile: a
// long outage ends with a few requests.
class DirectFoundationLogSender final {
public:
    // The parameters must outlive the object.
    DirectFoundationLogSender(extension::IEnvironment& environment, const common::IParams& params,
                              std::unique_ptr<common::ITaskQueue> queue);
    ~DirectFoundationLogSender();

    // The body of a request with one event; empty when there is no way to write it.
    std::string buildRecordsJson(const std::string& message);
    void sendEvents(const std::string& body);

private:
    void sendNext();
    void onAnswer(unsigned status, const std::string& body);
    void keep(const std::string& body);

    common::Logger _logger{"DirectFoundationLogSender"};
    const std::weak_ptr<network::INetworkFactory> _networkFactory;
    const common::IParams& _params;
    const std::unique_ptr<common::ITaskQueue> _queue;
    // An answer may come when the sender has gone.
    const std::shared_ptr<const bool> _lifetime = std::make_shared<bool>();

    const std::string _apiKey;
    const std::string _monitoringUrl;
    const std::string _computerId;
    const std::string _installationId;
    const std::string _component;

    std::deque<std::string> _unsent;
    // One is on its way, or the next one waits for its time.
    bool _isBusy = false;
    std::int64_t _retryMs;
};

} // namespace solvane::service
