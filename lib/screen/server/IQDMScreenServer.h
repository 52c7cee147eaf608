#pragma once

#include <memory>
#include <string>
#include <vector>

#include "screen/capture/IQDMScreen.h"
#include "screen/mouse/MouseManager.h"

// Where one gets pictures of the customer's screens. Its screens have to go before it does.
class IQDMScreenServer {
public:
    virtual ~IQDMScreenServer() = default;

    virtual std::unique_ptr<IQDMScreen> CreateScreen() = 0;
    // With the whole desktop as the last one. Returns their number.
    virtual std::size_t EnumerateMonitors(std::vector<CQDMMonitor>& monitors) = 0;
    // Switches visual effects off, see QDMVisualEffect, and back on: when it is told to, or when the server
    // goes. Both return those that they know.
    virtual DWORD ApplyVisualEffects(DWORD effects) = 0;
    virtual DWORD UndoVisualEffects(DWORD effects) = 0;
    virtual std::size_t EnumerateDesktops(std::vector<std::wstring>& names) = 0;
    // Two numbers that the server keeps for its users, at first 100 and 0. The first one is the lower half.
    virtual void SetValuePair(std::int32_t first, std::int32_t second) = 0;
    virtual std::uint64_t GetValuePair() const = 0;
    // Three texts on the command line of the program that makes pictures for grabber 2, for screens that are
    // made from now on. An empty one is none.
    virtual void SetSupportProcessArguments(const std::wstring& first, const std::wstring& second,
                                            const std::wstring& third) = 0;
    virtual void RegisterMouseEventHandler(IQDMMouseEventHandler& handler) = 0;
    virtual void UnregisterMouseEventHandler(IQDMMouseEventHandler& handler) = 0;
    // Whether one hears of every change on the screen at once, and not of several together. For screens that
    // start from now on.
    virtual void DisableWmHookDeferral(bool isDisabled) = 0;
};

// Null when this computer lacks what it needs, which the log names.
IQDMScreenServer* CreateScreenServer();
void DestroyScreenServer(IQDMScreenServer* server);
