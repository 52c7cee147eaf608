#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// An account of the simulated machine.
struct Account {
    std::wstring sid;
    std::wstring domain;
    std::wstring name;
    bool administrator;
    // The account can only sign in from another computer, not at a screen.
    bool networkOnly = false;
};

// The account of Windows services, winlogon.exe and the logon screen. It can't sign in.
const Account& systemAccount();

// The accounts of people.
std::vector<Account> accounts();

std::optional<Account> findAccount(std::wstring_view sid);
// Ignores upper and lower case. An empty domain or "." means this computer. Also finds the system account.
std::optional<Account> findAccount(std::wstring_view domain, std::wstring_view name);

// Creates a local account, or changes whether it is an administrator.
Account putAccount(std::wstring_view name, bool administrator);

void setNetworkOnly(const Account& account, bool isNetworkOnly);

// An account without a password accepts an empty one.
void setPassword(const Account& account, std::wstring_view password);
bool isPassword(const Account& account, std::wstring_view password);

} // namespace platform
