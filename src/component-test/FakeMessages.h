#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Messages of the servers and of the technician's page.
namespace componenttest {

using Bytes = std::vector<std::uint8_t>;

// The technician has begun to help, has ended the session, or shares the clipboard.
Bytes createPickedUp();
Bytes createEnded();
Bytes createClipboardSyncToggled();

Bytes createFileBrowserPermissionRequest();
Bytes createSystemInfoPollingCommand(bool start);
Bytes createServiceModeRequest();
Bytes createSetClipboardText(const std::string& text);
Bytes createRebootRequest();

// For the data channel, not yet encoded as Base64.
Bytes createTextInputMessage(const std::string& text);
Bytes createCtrlAltDelMessage();

} // namespace componenttest
