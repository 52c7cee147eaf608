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

    // A service belongs where the person is with whom it was started: at the console, whoever uses it, or in
    // their remote session. When that has ended, it goes to the console, but never to somebody else's screen.
    // common::wts::noSession while there is none; ask again in a second.
    DWORD findSession();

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
