#pragma once

#include <cstdint>
#include <string>

#include "common/params/IParams.h"
#include "common/params/Parameters.h"

namespace solvane::service {

// The process that the session runs in. The servers write the session's file and must not decide this, so it
// is not a value there.
enum class SessionHost {
    // A process for this session alone, which the customer has started.
    Own,
    Agent,
    // An agent with which only the customer can begin a session.
    CustomersAgent,
};

// The parameters of the session. They outlive the process, so the next one can go on with the session.
class SessionParams {
public:
    // The parameters must outlive the object.
    explicit SessionParams(common::IParams& params, SessionHost host = SessionHost::Own)
        : _params(params), _host(host) {}

    void setLogonSessionChangeEvent(std::int32_t value) {
        _params.setValue(param::LogonSessionChangeEvent, std::to_string(value));
    }
    std::string getSessionId() const { return _params.getValue(param::SessionId); }
    void setSessionId(const std::string& value) { _params.setValue(param::SessionId, value); }
    std::string getWebsocketUrl() const { return _params.getValue(param::WebsocketUrl); }
    void setWebsocketUrl(const std::string& value) { _params.setValue(param::WebsocketUrl, value); }
    std::string getLastEventId() const { return _params.getValue(param::LastEventId); }
    void setLastEventId(const std::string& value) { _params.setValue(param::LastEventId, value); }
    // True for any value, even "0".
    bool isService() const { return _params.hasValue(param::Service); }
    bool isSessionFromUA() const { return _host != SessionHost::Own; }
    // Whether the session has a customer who can be asked. An agent's session has one only if the customer
    // has begun it.
    bool hasCustomer() const { return _host != SessionHost::Agent; }
    bool getAgentScreenShareStarted() const { return _params.getBool(param::AgentScreenShareStarted, false); }
    void setAgentScreenShareStarted(bool value) { _params.setBool(param::AgentScreenShareStarted, value); }
    bool isPremium() const { return _params.getBool(param::Premium, false); }

private:
    common::IParams& _params;
    const SessionHost _host;
};

} // namespace solvane::service
