#include "screen/display/Desktop.h"

#include <utility>

#include "processthreadsapi.h"
#include "screen/runtime/Results.h"
#include "securitybaseapi.h"
#include "winbase.h"

CQDMDesktop CQDMDesktop::OfThread(DWORD thread) {
    return {GetThreadDesktop(thread), false};
}

CQDMDesktop CQDMDesktop::OfInput() {
    return {OpenInputDesktop(0, FALSE, MAXIMUM_ALLOWED), true};
}

CQDMDesktop::CQDMDesktop(CQDMDesktop&& other) noexcept
    : TQDMLogFacilityW(other), _handle(std::exchange(other._handle, nullptr)), _isOwned(other._isOwned) {}

std::wstring CQDMDesktop::GetName() const {
    DWORD size = 0;
    GetUserObjectInformationW(_handle, UOI_NAME, nullptr, 0, &size);
    if (GetLastError() != ERROR_INSUFFICIENT_BUFFER) return {};
    std::wstring name(size / sizeof(WCHAR) + 1, L'\0');
    if (!GetUserObjectInformationW(_handle, UOI_NAME, name.data(), size, nullptr)) return {};
    name.resize(name.find(L'\0'));
    return name;
}

bool CQDMDesktop::MakeCurrent() const {
    return SetThreadDesktop(_handle);
}

void CQDMDesktop::Close() {
    const auto handle = std::exchange(_handle, nullptr);
    if (!_isOwned || !handle || CloseDesktop(handle)) return;
    Log(QDMLogLevel::Warning, "Failed to close desktop %p! Error message: %s", handle,
        QDMGetLastErrorText().c_str());
}

std::size_t QDMEnumerateDesktops(std::vector<std::wstring>& names) {
    names.clear();
    EnumDesktopsW(
        nullptr,
        [](LPWSTR name, LPARAM list) -> BOOL {
            reinterpret_cast<std::vector<std::wstring>*>(list)->emplace_back(name);
            return TRUE;
        },
        reinterpret_cast<LPARAM>(&names));
    return names.size();
}

CQDMInputDesktopScope::CQDMInputDesktopScope()
    : _former(CQDMDesktop::OfThread(GetCurrentThreadId())),
      _input(CQDMDesktop::OfInput()),
      _isThere(_input.IsValid() && _input.MakeCurrent()) {}

CQDMInputDesktopScope::~CQDMInputDesktopScope() {
    if (_isThere) _former.MakeCurrent();
}
