#include "widgets/dialogs/UninstallConfirmationDialog.h"

#include "widgets/Texts.h"

UninstallConfirmationDialog::UninstallConfirmationDialog(std::function<void()> onConfirmed)
    : Dialog(nullptr) {
    setWindowModality(Qt::ApplicationModal);
    const auto product = tr("QMSG_ATTENDED_TITLE");
    setWindowTitle(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_TITLE"), {product}));
    auto* const buttonBox =
        createQuestion(fill(tr("QMSG_UNATTENDED_UNINSTALL_CONFIRMATION_MESSAGE"), {product}));
    buttonBox->addButton(tr("QMSG_YES"), QDialogButtonBox::AcceptRole);
    buttonBox->addButton(tr("QMSG_NO"), QDialogButtonBox::RejectRole);
    connect(this, &QDialog::accepted, std::move(onConfirmed));
}
