#pragma once

#include "system/ApplicationType.h"

// What the session allows the customer's windows.
struct AppletUiOptions {
    // Without a chat, the sharing bar is the only window.
    bool chatEnabled = false;
    // The customer can read the chat, and write nothing.
    bool chatMessageSendingDisabled = false;
    // The main process's kind. Only `Attended` has an icon in the tray, and notifications.
    helper::ApplicationType applicationType = helper::ApplicationType::None;
};
