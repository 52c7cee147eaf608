// Takes the place of the customer's windows, with somebody in front of it who does what a test says.

#include "processes/PlaceholderCustomer.h"
#include "ui/PlaceholderUi.h"

int main() {
    return solvane::ui::placeholderUiMain([](auto& ipcController, auto& platform, auto& queue) {
        return std::make_shared<solvane::ui::PlaceholderCustomer>(ipcController, platform, queue);
    });
}
