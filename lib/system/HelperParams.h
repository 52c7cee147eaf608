#pragma once

#include <string>

#include "common/params/IParams.h"
#include "windows.h"

namespace helper {

// The parameters about the Windows session in which the client was started.
class HelperParams {
public:
    enum class RdpMode : std::int32_t { Unknown, RemoteDesktop, Console };

    explicit HelperParams(common::IParams& params) : _params(params) {}

    bool isService() const;

    // The Windows session that the service serves, or common::wts::noSession. Started at the console, it
    // serves the console. Started in a remote desktop, it serves that user in any session, and waits at the
    // logon screen while they are signed out.
    DWORD findSession() const;
    // Whether the service must not serve this user, domain\user, but another one.
    bool isSomebodyElses(const std::wstring& user) const;
    // Whether this user has started the client.
    bool isStarter(const std::string& user) const;

    DWORD getWtsStartingSessionId() const;
    void setWtsStartingSessionId(DWORD sessionId);
    // domain\user
    std::wstring getWtsStartingUsername() const;
    void setWtsStartingUsername(const std::wstring& name);
    RdpMode getWtsRdpMode() const;
    void setWtsRdpMode(RdpMode mode);

private:
    common::IParams& _params;
};

} // namespace helper
