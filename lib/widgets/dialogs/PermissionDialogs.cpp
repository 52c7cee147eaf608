#include "widgets/dialogs/PermissionDialogs.h"

#include "widgets/Texts.h"

namespace {

constexpr int secondsToRefuse = 10;
constexpr int secondsToGrant = 19;

} // namespace

FileBrowserPermissionDialog::FileBrowserPermissionDialog(std::function<void(bool)> onResult, QWidget* parent)
    : PermissionDialog(secondsToRefuse, parent) {
    createPermissionQuestion(tr("QMSG_FILEBROWSER_PERMISSION"));
    addButton(tr("QMSG_ALLOW"), QDialogButtonBox::AcceptRole);
    addCountingButton(tr("QMSG_DECLINE"), QDialogButtonBox::RejectRole);
    connect(this, &QDialog::finished, [onResult](int answer) { onResult(answer == Accepted); });
}

UnattendedPermissionDialog::UnattendedPermissionDialog(std::function<void(bool)> onResult, QWidget* parent)
    : PermissionDialog(secondsToRefuse, parent) {
    setWindowTitle(tr("QMSG_UNATTENDED_PERMISSION_TITLE"));
    createPermissionQuestion(tr("QMSG_UNATTENDED_PERMISSION_TEXT1"));
    addButton(tr("QMSG_UNATTENDED_PERMISSION_ALLOW"), QDialogButtonBox::AcceptRole);
    addCountingButton(tr("QMSG_DECLINE"), QDialogButtonBox::RejectRole);
    connect(this, &QDialog::finished, [onResult](int answer) { onResult(answer == Accepted); });
}

RemoteControlPermissionDialog::RemoteControlPermissionDialog(const std::string& agentName,
                                                             std::function<void(bool, bool)> onResult,
                                                             QWidget* parent)
    : PermissionDialog(secondsToGrant, parent) {
    const QStringList agent{quote(nameOf(agentName))};
    setWindowTitle(fill(tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE"), agent));
    createPermissionQuestion(fill(tr("QMSG_UNATTENDED_START_RC_PERMISSION_TEXT"), agent));
    addCountingButton(tr("QMSG_UNATTENDED_START_RC_PERMISSION_ALLOW"), QDialogButtonBox::AcceptRole);
    addButton(tr("QMSG_UNATTENDED_START_RC_PERMISSION_DECLINE"), QDialogButtonBox::RejectRole);
    connect(this, &QDialog::finished, [this, onResult](int answer) {
        onResult(answer == Accepted, answer == Accepted && hasTimedOut());
    });
}
