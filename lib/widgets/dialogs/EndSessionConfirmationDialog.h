#pragma once

#include <functional>

#include "widgets/dialogs/Dialog.h"

class EndSessionConfirmationDialog final : public Dialog {
    Q_OBJECT

public:
    // Called once, also by silence, which is a no. Only who closes the window has said nothing: any program
    // can. Files that are still on their way go with the session.
    EndSessionConfirmationDialog(std::function<void(bool confirmed)> onResult, QWidget* parent,
                                 bool areFilesUnderWay = false);

protected:
    void closeEvent(QCloseEvent* event) override;
};
