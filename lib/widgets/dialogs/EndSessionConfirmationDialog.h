#pragma once

#include <functional>

#include "widgets/dialogs/Dialog.h"

class EndSessionConfirmationDialog final : public Dialog {
    Q_OBJECT

public:
    // Called exactly once; a closed window is a no.
    EndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult, QWidget* parent);
};
