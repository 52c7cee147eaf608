#pragma once

#include <string>

#include "widgets/dialogs/PermissionDialog.h"

// Whether the technician may browse the customer's files. No answer is a no.
class FileBrowserPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    FileBrowserPermissionDialog(const std::string& agentName, ResultHandler onResult, QWidget* parent);
};

// Whether the technician may come back when the customer is not at the computer. No answer is a no.
class UnattendedPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    UnattendedPermissionDialog(const std::string& agentName, ResultHandler onResult, QWidget* parent);
};

// Whether the technician may take control. No answer is a yes, since the customer may not be at the computer.
// It is a no once the customer has refused a technician in this session.
class RemoteControlPermissionDialog final : public PermissionDialog {
    Q_OBJECT

public:
    RemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo, ResultHandler onResult,
                                  QWidget* parent);
};
