#pragma once

#include <functional>
#include <optional>
#include <string>

#include "winuser.h"

// Carries window messages between the processes of the machine. Each process with a window has a datagram
// socket in the machine's folder, with the session and the process id in its name. All functions throw
// std::exception when the folder can't be used.
namespace platform {

struct MachineMessage {
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    // The thread that gets the message, or 0 for all windows.
    DWORD thread = 0;
};

// The machine's folder of sockets. Paths go through an open descriptor, since a socket's path must be short.
class SocketFolder {
public:
    SocketFolder();
    ~SocketFolder();
    SocketFolder(const SocketFolder&) = delete;
    SocketFolder& operator=(const SocketFolder&) = delete;

    int descriptor() const { return _descriptor; }
    std::string path(const std::string& name) const;

private:
    const int _descriptor;
};

// Receives the messages of the calling process.
class MachineSocket {
public:
    explicit MachineSocket(DWORD session);
    ~MachineSocket();
    MachineSocket(const MachineSocket&) = delete;
    MachineSocket& operator=(const MachineSocket&) = delete;

    int descriptor() const { return _descriptor; }
    // Returns nothing when no message waits.
    std::optional<MachineMessage> receive() const;

private:
    const SocketFolder _folder;
    const std::string _name;
    const int _descriptor;
};

// Sends to the chosen processes, and returns how many have received the message. Removes the sockets of dead
// processes. A process that does not read its messages delays the caller by a fifth of a second, and loses
// this one.
std::size_t sendToMachine(const std::function<bool(DWORD session, DWORD process)>& isMeant,
                          const MachineMessage& message);

} // namespace platform
