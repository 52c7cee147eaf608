#include "widgets/dialogs/UninstallConfirmationDialog.h"

#include "widgets/Texts.h"
#include "widgets/dialogs/HurryGuard.h"

UninstallConfirmationDialog::UninstallConfirmationDialog(std::function<void()> onConfirmed)
    : Dialog(nullptr) {
    new HurryGuard(this, HurryGuard::Opened::ByCustomer);
    const auto product = tr("QMSG_ATTENDED_TITLE");
    setWindowTitle(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_TITLE"), {product}));
    createGraveQuestion(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_MESSAGE"), {product}), tr("QMSG_YES"),
                        tr("QMSG_NO"));
    connect(this, &QDialog::accepted, std::move(onConfirmed));
}
