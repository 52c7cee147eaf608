#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "text/json/Sensitive.h"

// Between the agent and its icon in the tray.
namespace interprocess::ipcmessages {

struct CustomerJoinSessionRequest {
    std::string pinCode;
};
struct SessionStateChanged {
    bool sessionIsRunning = false;
};

// The session client is being fetched.
struct AppletDownloadStatus {
    // WrongKey: no session has the key that the customer has typed.
    enum class Status : std::int32_t { Started, Finished, Failed, WrongKey };
    Status status = Status::Started;
};

// The agent's link to the servers.
struct ConnectionStateChanged {
    enum class State : std::int32_t { Online, Offline, Reconnecting };
    State state = State::Online;
};

// The agent signs in with these after a restart. A value that was not given differs from an empty one.
struct StoreAutologonCredentials {
    std::optional<Sensitive<std::wstring>> username;
    std::optional<Sensitive<std::wstring>> password;
};
struct RevokeAutologonCredentials {};
struct AutologonCredentialsStored {};
struct AutologonCredentialsRevoked {};

// The agent is to be removed.
struct CustomerUninstallRequest {};

} // namespace interprocess::ipcmessages
