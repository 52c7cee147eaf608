#pragma once

#include <functional>
#include <string>

#include "system/ApplicationType.h"
#include "windows.h"

// Who may speak with this process. Whatever carries the client's links, both ends of each ask here.
namespace helper {

// Why the process at the other end has no part in the client; empty when it has. The system, administrators
// and our own user in our session speak for every kind of process. The user whom a service serves speaks for
// the windows alone.
std::string findFault(DWORD processId, ApplicationType kind = ApplicationType::None);

// The same question about a process as it is now, for whoever names a kind later. A connection outlives the
// process that has made it, and its number may be another's by then.
using FaultFinder = std::function<std::string(ApplicationType kind)>;
FaultFinder lookAt(DWORD processId);

// The same question about processes that come later.
using PeerCheck = std::function<std::string(DWORD processId)>;
PeerCheck checkFor(ApplicationType kind = ApplicationType::None);

// Whether it has an administrator's rights.
bool isTrusted(DWORD processId);

// The session whose user the client serves: this process's own. A service stands beside the people's
// sessions, and says in which one it has started the client.
void setServedSession(DWORD sessionId);

// A program of the installation that may be anybody's. Only a client that tests itself has one: the test
// outlives the sessions in which it plays the user.
void admitGuest(ApplicationType kind);

} // namespace helper
