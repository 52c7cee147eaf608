#pragma once

#include <cstdint>
#include <string>

#include "common/params/IParams.h"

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

    std::string getWebsiteUrl() const override { return text("WebsiteUrl"); }
    JoinMethod getJoinMethod() const override;
    std::string getPinCode() const override { return text("PinCode"); }
    void setPinCode(const std::string& value) override { set("PinCode", value); }
    std::string getChannelId() const override { return text("ChannelId"); }
    std::string getChannelName() const override { return text("ChannelName"); }
    std::string getCompanyId() const override;
    std::string getProduct() const override { return text("Product"); }
    bool hasLogonSessionChangeEvent() const override { return has("LogonSessionChangeEvent"); }
    std::int32_t getLogonSessionChangeEvent() const override { return number("LogonSessionChangeEvent"); }
    void setLogonSessionChangeEvent(std::int32_t value) override {
        set("LogonSessionChangeEvent", std::to_string(value));
    }
    std::string getSessionId() const override { return text("SessionId"); }
    void setSessionId(const std::string& value) override { set("SessionId", value); }
    std::string getWebsocketUrl() const override { return text("WebsocketUrl"); }
    void setWebsocketUrl(const std::string& value) override { set("WebsocketUrl", value); }
    std::string getLastEventId() const override { return text("LastEventId"); }
    void setLastEventId(const std::string& value) override { set("LastEventId", value); }
    bool isService() const override { return has("Service"); }
    bool isSessionFromUA() const override { return _host != SessionHost::Own; }
    bool hasCustomer() const override { return _host != SessionHost::Agent; }
    bool hasWtsStartingSessionId() const override { return has("WtsStartingSessionId"); }
    std::uint32_t getWtsStartingSessionId() const override;
    bool hasWtsStartingUsername() const override { return has("WtsStartingUsername"); }
    std::string getWtsStartingUsername() const override { return text("WtsStartingUsername"); }
    std::string getFileTransferUrl() const override { return text("FileTransferUrl"); }
    SessionType getSessionType() const override;
    std::int32_t getApplicationType() const override { return number("ApplicationType"); }
    bool getAgentScreenShareStarted() const override { return flag("AgentScreenShareStarted"); }
    void setAgentScreenShareStarted(bool value) override {
        _params.setBool("AgentScreenShareStarted", value);
    }
    bool isPremium() const override { return flag("Premium"); }
    std::string getWebsiteUrlSecondary() const override { return text("WebsiteUrlSecondary"); }
    void setWebsiteUrlSecondary(const std::string& value) override { set("WebsiteUrlSecondary", value); }

private:
    std::string text(const char* key) const { return _params.getValue(key); }
    std::int32_t number(const char* key) const { return _params.getInt(key, 0); }
    bool flag(const char* key) const { return _params.getBool(key, false); }
    bool has(const char* key) const { return _params.hasValue(key); }
    void set(const char* key, const std::string& value) { _params.setValue(key, value); }

    common::IParams& _params;
    const SessionHost _host;
};

} // namespace solvane::service
