#pragma once

#include <functional>

#include "widgets/dialogs/Dialog.h"

class EndSessionConfirmationDialog final : public Dialog {
    Q_OBJECT

public:
    // The handler is called once. A minute without an answer is a no, since the technician can't work while
    // the question is open.
    EndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult, QWidget* parent,
                                 bool areFilesUnderWay = false);
};
