#pragma once

#include <string>
#include <vector>

#include "screen/runtime/Log.h"
#include "wingdi.h"

// A desktop of Windows: the user's own, or that of the logon screen.
class CQDMDesktop : private TQDMLogFacilityW<CQDMDesktop> {
public:
    static CQDMDesktop OfThread(DWORD thread);
    // The desktop that is visible now. Invalid when this process may not open it.
    static CQDMDesktop OfInput();

    CQDMDesktop(CQDMDesktop&& other) noexcept;
    ~CQDMDesktop() { Close(); }

    bool IsValid() const { return _handle; }
    // Empty when the name can't be read.
    std::wstring GetName() const;
    // Makes it the desktop of the calling thread.
    bool MakeCurrent() const;
    void Close();

private:
    CQDMDesktop(HDESK handle, bool isOwned)
        : TQDMLogFacilityW("DesktopImpl"), _handle(handle), _isOwned(isOwned) {}

    HDESK _handle;
    const bool _isOwned;
};

// Lists the names of all desktops. Returns their number.
std::size_t QDMEnumerateDesktops(std::vector<std::wstring>& names);

// Keeps the calling thread on the visible desktop.
class CQDMInputDesktopScope {
public:
    CQDMInputDesktopScope();
    ~CQDMInputDesktopScope();
    CQDMInputDesktopScope(const CQDMInputDesktopScope&) = delete;
    CQDMInputDesktopScope& operator=(const CQDMInputDesktopScope&) = delete;

    // False when the thread could not change its desktop.
    bool IsThere() const { return _isThere; }

private:
    const CQDMDesktop _former;
    const CQDMDesktop _input;
    const bool _isThere;
};
