#pragma once

#include <cstdint>
#include <string>

#include <boost/optional.hpp>

#include "text/json/Sensitive.h"

// Between the unattended agent and its user interface in the tray.
namespace interprocess::ipcmessages {

struct CustomerJoinSessionRequest {
    std::string pinCode;
};
struct SessionStateChanged {
    bool sessionIsRunning = false;
};

// The session client is being fetched.
struct AppletDownloadStatus {
    // The last one: no session has the key that the customer has typed.
    enum class Status : std::int32_t { Started, Finished, Failed, WrongKey };
    Status status = Status::Started;
};

// The link to the service's servers.
struct ConnectionStateChanged {
    enum class State : std::int32_t { Online, Offline, Reconnecting };
    State state = State::Online;
};

// The agent signs in with these after a restart. A value that was not given differs from an empty one.
struct StoreAutologonCredentials {
    boost::optional<Sensitive<std::wstring>> username;
    boost::optional<Sensitive<std::wstring>> password;
};
struct RevokeAutologonCredentials {};
struct AutologonCredentialsStored {};
struct AutologonCredentialsRevoked {};

// The process checker's service was told to uninstall.
struct CustomerUninstallRequest {};

} // namespace interprocess::ipcmessages
