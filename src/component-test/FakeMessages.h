#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the service's servers and the technician's page would send.
namespace componenttest {

using Bytes = std::vector<std::uint8_t>;

// The technician helps, has ended the session, or shares the clipboard.
Bytes createPickedUp();
Bytes createEnded();
Bytes createClipboardSyncToggled();

Bytes createFileBrowserPermissionRequest();
Bytes createSystemInfoPollingCommand(bool start);
Bytes createServiceModeRequest();
Bytes createSetClipboardText(const std::string& text);
Bytes createRebootRequest();

// On the data channel, not yet as Base64.
Bytes createTextInputMessage(const std::string& text);
Bytes createCtrlAltDelMessage();

} // namespace componenttest
