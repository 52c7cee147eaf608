/*
 * Turns four kinds of message from the component test into calls on the tray's view delegate, as
 * if the user had made the choice.
 */
#include "test-port/Tray.h"

#include "test-port/TestPort.h"

namespace testport {

using namespace interprocess::ipcmessages;
using solvane::unattended::IViewDelegate;

void playUserOf(IUnattendedUiProvider& tray) {
    const auto act = [&tray](const auto& work) {
        // Looked up for each message, as the delegate may be set or change after the registration;
        // without one, the message does nothing.
        if (auto* const view = tray.delegate()) work(*view);
    };
    auto& port = TestPort::instance();
    port.on<SimulateCredentialsStored>([act](const SimulateCredentialsStored& entered) {
        act([&](IViewDelegate& view) { view.storeCredentials(entered.username, entered.password); });
    });
    port.on<SimulateRevokeCredentials>(
        [act](const auto&) { act([](IViewDelegate& view) { view.revokeCredentials(); }); });
    port.on<SimulateSessionJoinWithPinCode>([act](const SimulateSessionJoinWithPinCode& join) {
        act([&](IViewDelegate& view) { view.joinSession(join.pinCode); });
    });
    port.on<SimulateUserUninstall>(
        [act](const auto&) { act([](IViewDelegate& view) { view.uninstall(); }); });
}

} // namespace testport
