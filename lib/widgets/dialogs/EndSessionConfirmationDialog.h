#pragma once

#include <functional>

#include "widgets/dialogs/Dialog.h"

class EndSessionConfirmationDialog final : public Dialog {
    Q_OBJECT

public:
    // Called once. A minute of silence is a no: while the question is open, the technician can't work. Files
    // that are still on their way go with the session.
    EndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult, QWidget* parent,
                                 bool areFilesUnderWay = false);
};
