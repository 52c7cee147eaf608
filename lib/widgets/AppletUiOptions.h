#pragma once

#include "system/ApplicationType.h"

// What the session allows the customer's windows.
struct AppletUiOptions {
    // Without a chat, the sharing bar is the only window.
    bool chatEnabled = false;
    // The customer reads, and can't answer.
    bool chatMessageSendingDisabled = false;
    // The process that holds the session. Notifications are for attended ones.
    helper::ApplicationType applicationType = helper::ApplicationType::None;
};
