#pragma once

#include <filesystem>
#include <functional>
#include <set>
#include <string>

#include "system/ApplicationType.h"
#include "windows.h"

// Who may speak with this process. Whatever carries the client's links, both ends of each ask here.
namespace helper {

// Why the process at the other end has no part in the client; empty when it has. It must run a program of
// this installation that our own signer has signed, and be run by the system, by an administrator, by our own
// user in our session, or by the user whom the client serves.
//
// A process that names its kind must run that kind's program. And the kinds that decide can't be played by
// the user alone where the client has more rights.
std::string findFault(DWORD processId, ApplicationType kind = ApplicationType::None);

// The same question about a process as it is now, for whoever names a kind later. A connection outlives the
// process that has made it, and its number may be another's by then.
using FaultFinder = std::function<std::string(ApplicationType kind)>;
FaultFinder lookAt(DWORD processId);

// The same question about processes that come later.
using PeerCheck = std::function<std::string(DWORD processId)>;
PeerCheck checkFor(ApplicationType kind = ApplicationType::None);

// Whether it runs the program of that kind in another installation: that of somebody else who is signed in,
// say. It has as much right to a name as this one.
bool isNeighbour(DWORD processId, ApplicationType kind);
// Whether it has an administrator's rights.
bool isTrusted(DWORD processId);

using Paths = std::set<std::filesystem::path>;
// The other installations that are at work for this one's session: those of agents, too. Their main process
// may just be away.
Paths findNeighbours();
// Those to which the answer is yes, after a second at most. What another user runs may lie where nothing ever
// answers, so nobody looks into such a folder but by this.
using PathQuestion = std::function<bool(const std::filesystem::path& path)>;
Paths findAnswering(const Paths& paths, const PathQuestion& question);

// The session whose user the client serves: this process's own. A service stands beside the people's
// sessions, and says in which one it has started the client.
void setServedSession(DWORD sessionId);

// A program of the installation that may be anybody's. Only a client that tests itself has one: the test
// outlives the sessions in which it plays the user.
void admitGuest(ApplicationType kind);

} // namespace helper
