#pragma once

#include <memory>

#include "screen/runtime/Results.h"

struct CQDMEventArgs {
    virtual ~CQDMEventArgs() = default;
    // The caller wants to wait until it is injected.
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

    // On the desktop; for the wheel how far it is turned, across and upright.
    int x = 0;
    int y = 0;
    int action = Move;
    int button = None;
};

// Plays the technician's mouse and keyboard on whatever desktop the customer sees. Calls take an event and
// return; it is injected on a thread of the server's own.
class IQDMTerminalInputServer {
public:
    virtual ~IQDMTerminalInputServer() = default;

    // May follow a Stop at any time.
    virtual bool Start() = 0;
    // What waits is dropped, and what is held is released.
    virtual void Stop() = 0;
    virtual DWORD WaitForStop() = 0;
    // Whether the customer's own mouse and keyboard do anything.
    virtual void EnableLocalInput(bool isEnabled) = 0;
    // While it is on, as it is in the beginning, nothing counts that comes within two seconds after the
    // customer has touched something, and what is held then is released.
    virtual void SetLocalInputPriority(bool isOn) = 0;
    virtual DWORD OnKeyboardEvent(const CQDMKeyboardEventArgs& event) = 0;
    virtual DWORD OnMouseEvent(const CQDMMouseEventArgs& event) = 0;
    // Refused: that takes a service.
    virtual DWORD GenerateCtrlAltDel(DWORD guardCode) = 0;
    virtual void SwapAltCmdKeys(bool isOn) = 0;
    virtual void SetRawScancodeMode(bool isOn) = 0;
    // Also keys, and also drops what waits.
    virtual bool ReleasePressedButtons() = 0;
    // Whether a key or a button is down that somebody has to release.
    virtual bool IsHolding() = 0;
};

std::unique_ptr<IQDMTerminalInputServer> CreateTerminalInputServer();
