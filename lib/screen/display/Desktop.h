#pragma once

#include <string>
#include <vector>

#include "screen/runtime/Log.h"
#include "wingdi.h"

// One of the computer's desktops: the user's, or that of the logon screen.
class CQDMDesktop : private TQDMLogFacilityW<CQDMDesktop> {
public:
    static CQDMDesktop OfThread(DWORD thread);
    // The one that has the screen. Invalid when this process may not go there.
    static CQDMDesktop OfInput();

    CQDMDesktop(CQDMDesktop&& other) noexcept;
    ~CQDMDesktop() { Close(); }

    bool IsValid() const { return _handle; }
    // Empty when it can't be read.
    std::wstring GetName() const;
    // The calling thread's.
    bool MakeCurrent() const;
    void Close();

private:
    CQDMDesktop(HDESK handle, bool isOwned)
        : TQDMLogFacilityW("DesktopImpl"), _handle(handle), _isOwned(isOwned) {}

    HDESK _handle;
    const bool _isOwned;
};

// The names of all of them. Returns their number.
std::size_t QDMEnumerateDesktops(std::vector<std::wstring>& names);

// Keeps the calling thread on the desktop that has the screen.
class CQDMInputDesktopScope {
public:
    CQDMInputDesktopScope();
    ~CQDMInputDesktopScope();
    CQDMInputDesktopScope(const CQDMInputDesktopScope&) = delete;
    CQDMInputDesktopScope& operator=(const CQDMInputDesktopScope&) = delete;

    // False when the thread had to stay where it was.
    bool IsThere() const { return _isThere; }

private:
    const CQDMDesktop _former;
    const CQDMDesktop _input;
    const bool _isThere;
};
