// Takes the place of the customer's windows, or of the agent's tray, with somebody in front of it who does
// what a test says.

#include "common/Folders.h"
#include "processes/PlaceholderCustomer.h"
#include "processes/PlaceholderTray.h"
#include "processes/PlaceholderUi.h"

using namespace solvane::ui;

int main() {
    const auto program = common::util::getModulePath().filename().string();
    return placeholderUiMain([&](auto& ipcController, auto& platform, auto& queue) -> std::shared_ptr<void> {
        if (program == "VeyradeskUi.exe" || program == "PlaceholderWindows")
            return std::make_shared<PlaceholderCustomer>(ipcController, platform, queue);
        const bool isOffline = program == "VeyradeskCustomerAttendedAppUi.exe";
        return std::make_shared<PlaceholderTray>(ipcController, platform, queue, isOffline);
    });
}
