#pragma once

#include <memory>

#include "screen/runtime/Results.h"

struct CQDMEventArgs {
    virtual ~CQDMEventArgs() = default;
    // The call waits until the event is injected.
    bool wait = false;
};
// See QDMKeyboardPacket.
struct CQDMKeyboardEventArgs : CQDMEventArgs {
    int action = 0;
    int key = 0;
    int character = 0;
    int modifier = 0;
};
struct CQDMMouseEventArgs : CQDMEventArgs {
    enum Action { Move = 0, Press = 1, Release = 2, Wheel = 4 };
    enum Button { None = 0, Left = 1, Right = 2, Middle = 4 };

    // A place on the desktop. For the wheel, the horizontal and vertical turn.
    int x = 0;
    int y = 0;
    int action = Move;
    int button = None;
};

// Plays the technician's mouse and keyboard on the desktop that the customer sees. Calls add an event and
// return at once. The server injects it on a thread of its own.
class IQDMTerminalInputServer {
public:
    virtual ~IQDMTerminalInputServer() = default;

    // Can be called again after Stop.
    virtual bool Start() = 0;
    // Drops the waiting events and releases all held keys and buttons.
    virtual void Stop() = 0;
    virtual DWORD WaitForStop() = 0;
    // Whether the customer's own mouse and keyboard work.
    virtual void EnableLocalInput(bool isEnabled) = 0;
    // With this priority, the server drops the technician's events for two seconds after each touch of the
    // customer, and releases what is held. It is on at the start.
    virtual void SetLocalInputPriority(bool isOn) = 0;
    virtual DWORD OnKeyboardEvent(const CQDMKeyboardEventArgs& event) = 0;
    virtual DWORD OnMouseEvent(const CQDMMouseEventArgs& event) = 0;
    // Always refused: only a Windows service can do this.
    virtual DWORD GenerateCtrlAltDel(DWORD guardCode) = 0;
    virtual void SwapAltCmdKeys(bool isOn) = 0;
    virtual void SetRawScancodeMode(bool isOn) = 0;
    // Releases keys, too, and drops the waiting events.
    virtual bool ReleasePressedButtons() = 0;
    // Whether a key or a button is held down for the technician.
    virtual bool IsHolding() = 0;
};

std::unique_ptr<IQDMTerminalInputServer> CreateTerminalInputServer();
