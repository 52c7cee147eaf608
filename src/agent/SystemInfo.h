#pragma once

#include <memory>
#include <string>

#include "common/events/Delegate.h"
#include "system/SystemInfoBase.h"

namespace solvane::unattended {

// The user of this computer, as its domain knows them. Empty outside a domain.
struct AccountInfo {
    std::wstring accountName;
    std::wstring domainName;
};

namespace vdkcommands {
struct QuickView;
struct QuickViewHistory;
} // namespace vdkcommands

// Passes on how the computer is getting on. `text` goes with the message as it is.
class ISystemInfoDelegate {
public:
    virtual ~ISystemInfoDelegate() = default;

    virtual void onQuickView(const vdkcommands::QuickView& view, const std::string& text) = 0;
    virtual void onQuickViewHistory(const vdkcommands::QuickViewHistory& history) = 0;
};

// What the agent tells of its computer: read once, when it starts.
class SystemInfo final : private common::SystemInfoBase, public common::Delegate<ISystemInfoDelegate> {
public:
    explicit SystemInfo(std::unique_ptr<common::ITaskQueue> taskQueue);

    const AccountInfo& account() const { return _account; }
    const platform::OperatingEnvironment& environment() const { return _environment; }

private:
    const AccountInfo _account;
    const platform::OperatingEnvironment _environment;
};

} // namespace solvane::unattended
