#include "widgets/dialogs/EndSessionConfirmationDialog.h"

EndSessionConfirmationDialog::EndSessionConfirmationDialog(std::function<void(bool)> onResult,
                                                           QWidget* parent)
    : Dialog(parent) {
    setWindowModality(Qt::ApplicationModal);
    auto* const buttonBox = createQuestion(tr("QMSG_ENDSESSION_CONFIRMATION"));
    buttonBox->addButton(tr("QMSG_YES"), QDialogButtonBox::AcceptRole);
    // Escape asks for this, and a Return may follow from who was writing.
    buttonBox->addButton(tr("QMSG_NO"), QDialogButtonBox::RejectRole)->setDefault(true);
    connect(this, &QDialog::finished, [onResult](int answer) { onResult(answer == Accepted); });
}
