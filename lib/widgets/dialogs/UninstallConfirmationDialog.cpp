#include "widgets/dialogs/UninstallConfirmationDialog.h"

#include "widgets/Texts.h"
#include "widgets/sharing/InFront.h"

UninstallConfirmationDialog::UninstallConfirmationDialog(std::function<void()> onConfirmed)
    : Dialog(nullptr) {
    // The chat of a session that begins would cover it, and it would get what is typed there.
    keepInFront(*this);
    const auto product = tr("QMSG_ATTENDED_TITLE");
    setWindowTitle(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_TITLE"), {product}));
    createGraveQuestion(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_MESSAGE"), {product}), tr("QMSG_YES"),
                        tr("QMSG_NO"));
    connect(this, &QDialog::accepted, std::move(onConfirmed));
}
