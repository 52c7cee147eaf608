#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "windows.h"

// The users of the computer, and their rights.
namespace common::util {

// The state of the computer's own screen, or of the remote desktop that this process is in.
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

// Whether the token's user is an administrator, also when the token has no such rights now. Null stands for
// the caller's token.
bool isUserAdmin(HANDLE token);

// Whether this process has an administrator's rights now.
bool isElevated();

// Splits domain\account or account@domain. For an account alone, it asks Windows for the domain.
void splitUserName(std::string_view fullName, std::wstring& domain, std::wstring& account);

// Finds a user by domain\user, or by the user's name alone.
std::optional<SID> findUser(const std::wstring& name);

} // namespace common::util
