#pragma once

#include <string>

#include "common/params/IParams.h"
#include "windows.h"

namespace helper {

// What the parameters say about the Windows session that the client was started in.
class HelperParams {
public:
    enum class RdpMode : std::int32_t { Unknown, RemoteDesktop, Console };

    explicit HelperParams(common::IParams& params) : _params(params) {}

    bool isService() const;

    // A service belongs at the console. One that was started in a remote desktop belongs to its user,
    // wherever that user is, and waits at the logon screen while they are signed in nowhere.
    // common::wts::noSession while there is none.
    DWORD findSession() const;
    // Whether it has no business at the screen of that one, domain\user as the system writes it.
    bool isSomebodyElses(const std::wstring& user) const;
    // Whether that one has started the client.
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
