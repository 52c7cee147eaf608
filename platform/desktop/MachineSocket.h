#pragma once

#include <functional>
#include <optional>
#include <string>

#include "winuser.h"

// How window messages travel between the processes of the machine: every process with a window has a datagram
// socket in the machine's folder, whose name tells its session and its process id. Everything here throws
// std::exception when that folder can't be used.
namespace platform {

struct MachineMessage {
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    // For this one alone; 0 for the windows.
    DWORD thread = 0;
};

// The machine's folder of sockets. Paths lead through the descriptor, since a socket's path may only be
// short.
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

// The receiving end, for the calling process.
class MachineSocket {
public:
    explicit MachineSocket(DWORD session);
    ~MachineSocket();
    MachineSocket(const MachineSocket&) = delete;
    MachineSocket& operator=(const MachineSocket&) = delete;

    int descriptor() const { return _descriptor; }
    // Nothing when none is there.
    std::optional<MachineMessage> receive() const;

private:
    const SocketFolder _folder;
    const std::string _name;
    const int _descriptor;
};

// Sends to the processes that are meant and returns how many took it. What dead processes left behind is
// removed. A process that does not take its messages costs the caller a fifth of a second, and loses them.
std::size_t sendToMachine(const std::function<bool(DWORD session, DWORD process)>& isMeant,
                          const MachineMessage& message);

} // namespace platform
