#pragma once

#include <memory>
#include <string>
#include <vector>

#include "screen/capture/IQDMScreen.h"
#include "screen/mouse/MouseManager.h"

// Makes pictures of the customer's screens. Destroy its screens before the server.
class IQDMScreenServer {
public:
    virtual ~IQDMScreenServer() = default;

    virtual std::unique_ptr<IQDMScreen> CreateScreen() = 0;
    // Lists the monitors, and the whole desktop as the last one. Returns their number.
    virtual std::size_t EnumerateMonitors(std::vector<CQDMMonitor>& monitors) = 0;
    // Switches visual effects off, see QDMVisualEffect, and on again. The destructor of the server restores
    // them, too. Both return the effects that they know.
    virtual DWORD ApplyVisualEffects(DWORD effects) = 0;
    virtual DWORD UndoVisualEffects(DWORD effects) = 0;
    virtual std::size_t EnumerateDesktops(std::vector<std::wstring>& names) = 0;
    // Two numbers that the server stores for its users, at first 100 and 0. The first one is the lower half.
    virtual void SetValuePair(std::int32_t first, std::int32_t second) = 0;
    virtual std::uint64_t GetValuePair() const = 0;
    // Three texts for the command line of the support process that makes pictures for grabber 2. They take
    // effect for screens that are made later. Empty texts are left out.
    virtual void SetSupportProcessArguments(const std::wstring& first, const std::wstring& second,
                                            const std::wstring& third) = 0;
    virtual void RegisterMouseEventHandler(IQDMMouseEventHandler& handler) = 0;
    virtual void UnregisterMouseEventHandler(IQDMMouseEventHandler& handler) = 0;
    // Whether changes on the screen are reported one by one, and not several together. Takes effect for
    // screens that start later.
    virtual void DisableWmHookDeferral(bool isDisabled) = 0;
};

// Returns null when this computer lacks a part that the server needs. The log names it.
IQDMScreenServer* CreateScreenServer();
void DestroyScreenServer(IQDMScreenServer* server);
