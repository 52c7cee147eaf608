#pragma once

#include <functional>
#include <string>

#include "system/ApplicationType.h"
#include "windows.h"

// Decides which processes may speak with this one. Both ends of every link between the client's processes ask
// here.
namespace helper {

// Returns why a process is no part of the client, or an empty text. Processes of the system account, of
// administrators and of our own user in our Windows session may speak for every kind of process. The user
// whom a service serves may speak for the windows only.
std::string findFault(DWORD processId, ApplicationType kind = ApplicationType::None);

// Looks at a process now, for a question about its kind later. The process may end before its connection
// does, and another process may get its number.
using FaultFinder = std::function<std::string(ApplicationType kind)>;
FaultFinder lookAt(DWORD processId);

// Asks about processes that connect later.
using PeerCheck = std::function<std::string(DWORD processId)>;
PeerCheck checkFor(ApplicationType kind = ApplicationType::None);

// Whether it has an administrator's rights.
bool isTrusted(DWORD processId);

// Tells a service in which Windows session it has started the client. For other processes it is their own
// session.
void setServedSession(DWORD sessionId);

// Accepts any user for this kind of program. Only the component test needs that: it goes on while the users
// that it plays sign in and out.
void admitGuest(ApplicationType kind);

} // namespace helper
