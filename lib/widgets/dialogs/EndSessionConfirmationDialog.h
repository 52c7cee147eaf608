#pragma once

#include <functional>

#include "widgets/dialogs/Dialog.h"

class EndSessionConfirmationDialog final : public Dialog {
    Q_OBJECT

public:
    // Called exactly once. A closed window is a no, and so is silence.
    // Files that are still on their way go with the session.
    EndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult, QWidget* parent,
                                 bool areFilesUnderWay = false);
};
