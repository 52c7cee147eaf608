#pragma once

#include <functional>
#include <string>

#include "widgets/dialogs/PermissionDialog.h"

// Each calls its handler exactly once, when it is answered, closed or out of time.

// May the technician browse the customer's files? Silence is a no.
class FileBrowserPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    FileBrowserPermissionDialog(std::function<void(bool allowed)> onResult, QWidget* parent);
};

// May the technician come back when nobody is at the computer? Silence is a no.
class UnattendedPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    UnattendedPermissionDialog(std::function<void(bool allowed)> onResult, QWidget* parent);
};

// May the technician take control? Asked at a computer where nobody may be: silence is a yes.
class RemoteControlPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    RemoteControlPermissionDialog(const std::string& agentName,
                                  std::function<void(bool allowed, bool timedOut)> onResult, QWidget* parent);
};
