/*
 * Keeps the composition switch as a stored text setting and posts a message to the sessions when
 * it changes; database errors become E_FAIL.
 */
#include "platform/desktop/CompositionSetting.h"

#include "dwmapi.h"
#include "platform/desktop/MachineMessages.h"
#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/state/Settings.h"

namespace {

constexpr auto name = "composition";

} // namespace

void platform::announceComposition() {
    for (const auto& session : sessions()) postToSession(session.id, WM_DWMCOMPOSITIONCHANGED, 0, 0);
}

HRESULT DwmIsCompositionEnabled(BOOL* isEnabled) try {
    *isEnabled = platform::setting(name) == "on";
    return S_OK;
} catch (const platform::database::Error&) {
    return E_FAIL;
}

HRESULT DwmEnableComposition(UINT action) try {
    const auto* const value = action == DWM_EC_DISABLECOMPOSITION ? "off" : "on";
    // Setting the same value again sends no message. Otherwise the value is stored before the
    // message goes out, so receivers read the new one.
    if (platform::setting(name) == value) return S_OK;
    platform::setSetting(name, value);
    platform::announceComposition();
    return S_OK;
} catch (const platform::database::Error&) {
    return E_FAIL;
}
