#include "screen/display/InputDesktopSwitcher.h"

#include <utility>

#include "screen/runtime/Results.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"

bool CQDMInputDesktopSwitcher::SwitchToInputDesktop() {
    auto desktop = CQDMDesktop::OfInput();
    if (!desktop.IsValid()) return !std::exchange(_name, {}).empty();
    auto name = desktop.GetName();
    if (name.empty()) {
        if (!std::exchange(_isFailureReported, true)) {
            Log(QDMLogLevel::Warning, "Failed to retrieve the name of the current desktop! Error message: %s",
                QDMGetLastErrorText().c_str());
        }
        return false;
    }
    _isFailureReported = false;
    if (common::equalsIgnoringCase(text::toUtf8(name), text::toUtf8(_name)) || !desktop.MakeCurrent())
        return false;
    _name = std::move(name);
    // The former desktop may only be closed after the switch.
    _desktop.emplace(std::move(desktop));
    return true;
}
