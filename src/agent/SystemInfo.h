#pragma once

#include <string>

#include "common/events/Delegate.h"
#include "system/SystemParameters.h"

namespace solvane::unattended {

// The user's account in the domain. Empty if the computer is in none.
struct AccountInfo {
    std::wstring accountName;
    std::wstring domainName;
};

namespace vdkcommands {
struct QuickView;
struct QuickViewHistory;
} // namespace vdkcommands

// Gets the computer's present figures for the servers.
class ISystemInfoDelegate {
public:
    virtual ~ISystemInfoDelegate() = default;

    virtual void onQuickView(const vdkcommands::QuickView& view) = 0;
    virtual void onQuickViewHistory(const vdkcommands::QuickViewHistory& history) = 0;
};

// Describes the computer as it was when the agent started.
class SystemInfo final : public common::Delegate<ISystemInfoDelegate> {
public:
    SystemInfo();

    const AccountInfo& account() const { return _account; }
    const platform::OperatingEnvironment& environment() const { return _environment; }

private:
    const AccountInfo _account;
    const platform::OperatingEnvironment _environment;
};

} // namespace solvane::unattended
