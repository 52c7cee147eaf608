/*
 * Asks, in a window without a parent, whether the product shall be uninstalled, with its name
 * filled into both title and message.
 */
#include "widgets/dialogs/UninstallConfirmationDialog.h"

#include "widgets/Foreground.h"
#include "widgets/Texts.h"

UninstallConfirmationDialog::UninstallConfirmationDialog(std::function<void()> onConfirmed)
    : Dialog(nullptr) {
    // The chat of a session that begins would cover the question.
    keepInFront(*this);
    const auto product = tr("QMSG_ATTENDED_TITLE");
    setWindowTitle(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_TITLE"), {product}));
    createQuestion(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_MESSAGE"), {product}));
    addButton(tr("QMSG_YES"), QDialogButtonBox::AcceptRole);
    addButton(tr("QMSG_NO"), QDialogButtonBox::RejectRole);
    // Only acceptance is connected: after a No the caller hears nothing from this dialog.
    connect(this, &QDialog::accepted, std::move(onConfirmed));
}
