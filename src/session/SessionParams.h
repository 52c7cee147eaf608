#pragma once

#include <cstdint>
#include <string>

#include "common/params/IParams.h"
#include "common/params/Parameters.h"

namespace solvane::service {

enum class JoinMethod { None, PinCode, ChannelId, ChannelName };
enum class SessionType { Attended, Unattended, Slack, Other };

// Whose process the session runs in. The session's file can't say it: it comes from the servers.
enum class SessionHost {
    // One for this session alone, which a customer has started.
    Own,
    Agent,
    // An agent that only the customer begins sessions with.
    CustomersAgent,
};

// What is known of the one session that the parameters describe. They outlive the process, so a session goes
// on where it was.
class ISessionParams {
public:
    virtual ~ISessionParams() = default;

    virtual std::string getWebsiteUrl() const = 0;
    virtual JoinMethod getJoinMethod() const = 0;
    virtual std::string getPinCode() const = 0;
    virtual void setPinCode(const std::string& value) = 0;
    virtual std::string getChannelId() const = 0;
    virtual std::string getChannelName() const = 0;
    // Made up, and kept, when there is none.
    virtual std::string getCompanyId() const = 0;
    virtual std::string getProduct() const = 0;
    virtual bool hasLogonSessionChangeEvent() const = 0;
    virtual std::int32_t getLogonSessionChangeEvent() const = 0;
    virtual void setLogonSessionChangeEvent(std::int32_t value) = 0;
    virtual std::string getSessionId() const = 0;
    virtual void setSessionId(const std::string& value) = 0;
    virtual std::string getWebsocketUrl() const = 0;
    virtual void setWebsocketUrl(const std::string& value) = 0;
    virtual std::string getLastEventId() const = 0;
    virtual void setLastEventId(const std::string& value) = 0;
    // Whether there is a value at all, even "0".
    virtual bool isService() const = 0;
    virtual bool isSessionFromUA() const = 0;
    // Whether there is somebody to be asked. With an agent there need not be, unless the customer has begun
    // the session.
    virtual bool hasCustomer() const = 0;
    virtual bool hasWtsStartingSessionId() const = 0;
    virtual std::uint32_t getWtsStartingSessionId() const = 0;
    virtual bool hasWtsStartingUsername() const = 0;
    virtual std::string getWtsStartingUsername() const = 0;
    virtual std::string getFileTransferUrl() const = 0;
    virtual SessionType getSessionType() const = 0;
    virtual std::int32_t getApplicationType() const = 0;
    virtual bool getAgentScreenShareStarted() const = 0;
    virtual void setAgentScreenShareStarted(bool value) = 0;
    virtual bool isPremium() const = 0;
    virtual std::string getWebsiteUrlSecondary() const = 0;
    virtual void setWebsiteUrlSecondary(const std::string& value) = 0;
};

class SessionParams final : public ISessionParams {
public:
    // They must outlive the object.
    explicit SessionParams(common::IParams& params, SessionHost host = SessionHost::Own)
        : _params(params), _host(host) {}

    std::string getWebsiteUrl() const override { return _params.getValue(param::WebsiteUrl); }
    JoinMethod getJoinMethod() const override;
    std::string getPinCode() const override { return _params.getValue(param::PinCode); }
    void setPinCode(const std::string& value) override { _params.setValue(param::PinCode, value); }
    std::string getChannelId() const override { return _params.getValue(param::ChannelId); }
    std::string getChannelName() const override { return _params.getValue(param::ChannelName); }
    std::string getCompanyId() const override;
    std::string getProduct() const override { return _params.getValue(param::Product); }
    bool hasLogonSessionChangeEvent() const override {
        return _params.hasValue(param::LogonSessionChangeEvent);
    }
    std::int32_t getLogonSessionChangeEvent() const override {
        return _params.getInt(param::LogonSessionChangeEvent, 0);
    }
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
    bool hasWtsStartingSessionId() const override { return _params.hasValue(param::WtsStartingSessionId); }
    std::uint32_t getWtsStartingSessionId() const override;
    bool hasWtsStartingUsername() const override { return _params.hasValue(param::WtsStartingUsername); }
    std::string getWtsStartingUsername() const override {
        return _params.getValue(param::WtsStartingUsername);
    }
    std::string getFileTransferUrl() const override { return _params.getValue(param::FileTransferUrl); }
    SessionType getSessionType() const override;
    std::int32_t getApplicationType() const override { return _params.getInt(param::ApplicationType, 0); }
    bool getAgentScreenShareStarted() const override {
        return _params.getBool(param::AgentScreenShareStarted, false);
    }
    void setAgentScreenShareStarted(bool value) override {
        _params.setBool(param::AgentScreenShareStarted, value);
    }
    bool isPremium() const override { return _params.getBool(param::Premium, false); }
    std::string getWebsiteUrlSecondary() const override {
        return _params.getValue(param::WebsiteUrlSecondary);
    }
    void setWebsiteUrlSecondary(const std::string& value) override {
        _params.setValue(param::WebsiteUrlSecondary, value);
    }

private:
    common::IParams& _params;
    const SessionHost _host;
};

} // namespace solvane::service
