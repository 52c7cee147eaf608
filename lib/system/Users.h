#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "windows.h"

// Who uses the computer, and what they may do.
namespace common::util {

// What the computer's own screen shows, or the remote desktop that this process is in.
enum class WindowStationState {
    Unknown,
    // No logon or lock screen.
    None,
    // The lock screen of a signed-in user.
    Lock,
    // The logon screen, without a user.
    Logon,
};
WindowStationState getConsoleLogonState();
constexpr bool isUserAway(WindowStationState state) {
    return state == WindowStationState::Lock || state == WindowStationState::Logon;
}
// "Undefined" for a value outside the list.
const char* toString(WindowStationState state);

// Whether the token's account is an administrator's, also while the token is filtered. Without one, that of
// the caller.
bool isUserAdmin(HANDLE token);

// Whether this process has an administrator's rights now.
bool isElevated();

// From domain\account or account@domain. An account alone gets the domain that the system finds it in.
void splitUserName(std::string_view fullName, std::wstring& domain, std::wstring& account);

// By domain\user, or the user alone.
std::optional<SID> findUser(const std::wstring& name);

// Lets only LocalSystem open a named object, given the NT authority. Null on a failure.
std::unique_ptr<SECURITY_DESCRIPTOR> makeSecurityAttributes(const SID_IDENTIFIER_AUTHORITY& authority);

} // namespace common::util
