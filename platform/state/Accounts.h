#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Who can act on the simulated machine.
struct Account {
    std::wstring sid;
    std::wstring domain;
    std::wstring name;
    bool administrator;
    // Can't sign in at a screen, only from another computer.
    bool networkOnly = false;
};

// The account of services, winlogon.exe and the logon screen. It can't sign in.
const Account& systemAccount();

// The accounts that people have.
std::vector<Account> accounts();

std::optional<Account> findAccount(std::wstring_view sid);
// Letter case is ignored, and an empty domain or "." is this computer. The system account is found too.
std::optional<Account> findAccount(std::wstring_view domain, std::wstring_view name);

// Makes an account of this computer, or changes whether it is an administrator.
Account putAccount(std::wstring_view name, bool administrator);

void setNetworkOnly(const Account& account, bool isNetworkOnly);

// An account without a password accepts the empty one.
void setPassword(const Account& account, std::wstring_view password);
bool isPassword(const Account& account, std::wstring_view password);

} // namespace platform
