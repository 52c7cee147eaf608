#pragma once

#include <string>

#include "widgets/dialogs/PermissionDialog.h"

// May the technician browse the customer's files? Silence is a no.
class FileBrowserPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    FileBrowserPermissionDialog(const std::string& agentName, ResultHandler onResult, QWidget* parent);
};

// May the technician come back when nobody is at the computer? Silence is a no.
class UnattendedPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    UnattendedPermissionDialog(const std::string& agentName, ResultHandler onResult, QWidget* parent);
};

// May the technician take control? Asked at a computer where nobody may be: silence is a yes, unless the
// customer has said no before.
class RemoteControlPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    RemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo, ResultHandler onResult,
                                  QWidget* parent);
};
