#pragma once

#include <cstdint>
#include <string>

#include "common/params/IParams.h"
#include "common/params/Parameters.h"

namespace solvane::service {

// The process that the session runs in. Not a value of the session's file, which comes from the servers.
enum class SessionHost {
    // A process for this session alone, which the customer has started.
    Own,
    Agent,
    // An agent with which only the customer can begin a session.
    CustomersAgent,
};

// The parameters of the session. They outlive the process, so the next one can go on with the session.
class ISessionParams {
public:
    virtual ~ISessionParams() = default;

    virtual std::string getWebsiteUrl() const = 0;
    virtual std::string getPinCode() const = 0;
    virtual void setPinCode(const std::string& value) = 0;
    virtual void setLogonSessionChangeEvent(std::int32_t value) = 0;
    virtual std::string getSessionId() const = 0;
    virtual void setSessionId(const std::string& value) = 0;
    virtual std::string getWebsocketUrl() const = 0;
    virtual void setWebsocketUrl(const std::string& value) = 0;
    virtual std::string getLastEventId() const = 0;
    virtual void setLastEventId(const std::string& value) = 0;
    // True for any value, even "0".
    virtual bool isService() const = 0;
    virtual bool isSessionFromUA() const = 0;
    // Whether the session has a customer who can be asked. An agent's session has one only if the customer
    // has begun it.
    virtual bool hasCustomer() const = 0;
    virtual std::string getFileTransferUrl() const = 0;
    virtual std::int32_t getApplicationType() const = 0;
    virtual bool getAgentScreenShareStarted() const = 0;
    virtual void setAgentScreenShareStarted(bool value) = 0;
    virtual bool isPremium() const = 0;
};

class SessionParams final : public ISessionParams {
public:
    // The parameters must outlive the object.
    explicit SessionParams(common::IParams& params, SessionHost host = SessionHost::Own)
        : _params(params), _host(host) {}

    std::string getWebsiteUrl() const override { return _params.getValue(param::WebsiteUrl); }
    std::string getPinCode() const override { return _params.getValue(param::PinCode); }
    void setPinCode(const std::string& value) override { _params.setValue(param::PinCode, value); }
    void setLogonSessionChangeEvent(std::int32_t value) override {
        _params.setValue(param::LogonSessionChangeEvent, std::to_string(value));
    }
    std::string getSessionId() const override { return _params.getValue(param::SessionId); }
    void setSessionId(const std::string& value) override { _params.setValue(param::SessionId, value); }
    std::string getWebsocketUrl() const override { return _params.getValue(param::WebsocketUrl); }
    void setWebsocketUrl(const std::string& value) override { _params.setValue(param::WebsocketUrl, value); }
    std::string getLastEventId() const override { return _params.getValue(param::LastEventId); }
    void setLastEventId(const std::string& value) override { _params.setValue(param::LastEventId, value); }
    bool isService() const override { return _params.hasValue(param::Service); }
    bool isSessionFromUA() const override { return _host != SessionHost::Own; }
    bool hasCustomer() const override { return _host != SessionHost::Agent; }
    std::string getFileTransferUrl() const override { return _params.getValue(param::FileTransferUrl); }
    std::int32_t getApplicationType() const override { return _params.getInt(param::ApplicationType, 0); }
    bool getAgentScreenShareStarted() const override {
        return _params.getBool(param::AgentScreenShareStarted, false);
    }
    void setAgentScreenShareStarted(bool value) override {
        _params.setBool(param::AgentScreenShareStarted, value);
    }
    bool isPremium() const override { return _params.getBool(param::Premium, false); }

private:
    common::IParams& _params;
    const SessionHost _host;
};

} // namespace solvane::service
