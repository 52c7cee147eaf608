/*
 * Declares a yes-or-no dialog that runs a callback once the customer agrees.
 */
#pragma once

#include <functional>

#include "widgets/dialogs/Dialog.h"

class UninstallConfirmationDialog final : public Dialog {
    Q_OBJECT

public:
    explicit UninstallConfirmationDialog(std::function<void()> onConfirmed);
};
