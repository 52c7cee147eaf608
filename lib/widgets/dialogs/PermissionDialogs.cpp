#include "widgets/dialogs/PermissionDialogs.h"

#include <utility>

#include "widgets/Texts.h"

namespace {

constexpr int secondsToRefuse = 10;
constexpr int secondsToGrant = 19;

} // namespace

FileBrowserPermissionDialog::FileBrowserPermissionDialog(const std::string& agentName, ResultHandler onResult,
                                                         QWidget* parent)
    : PermissionDialog(secondsToRefuse, std::move(onResult), parent) {
    createPermissionQuestion(tr("QMSG_FILEBROWSER_PERMISSION"), agentName);
    addButton(tr("QMSG_ALLOW"), QDialogButtonBox::AcceptRole);
    addCountingButton(tr("QMSG_DECLINE"), QDialogButtonBox::RejectRole);
}

UnattendedPermissionDialog::UnattendedPermissionDialog(const std::string& agentName, ResultHandler onResult,
                                                       QWidget* parent)
    : PermissionDialog(secondsToRefuse, std::move(onResult), parent) {
    setWindowTitle(tr("QMSG_UNATTENDED_PERMISSION_TITLE"));
    createPermissionQuestion(tr("QMSG_UNATTENDED_PERMISSION_TEXT1"), agentName);
    addButton(tr("QMSG_UNATTENDED_PERMISSION_ALLOW"), QDialogButtonBox::AcceptRole);
    addCountingButton(tr("QMSG_DECLINE"), QDialogButtonBox::RejectRole);
}

RemoteControlPermissionDialog::RemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo,
                                                             ResultHandler onResult, QWidget* parent)
    : PermissionDialog(secondsToGrant, std::move(onResult), parent) {
    const auto name = nameOf(agentName);
    const QStringList agent{name.isEmpty() ? tr("QMSG_MESSAGE_EXPERT") : quote(name)};
    setWindowTitle(fill(tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE"), agent));
    createPermissionQuestion(fill(tr("QMSG_UNATTENDED_START_RC_PERMISSION_TEXT"), agent));
    const auto yes = tr("QMSG_UNATTENDED_START_RC_PERMISSION_ALLOW");
    const auto no = tr("QMSG_UNATTENDED_START_RC_PERMISSION_DECLINE");
    isSilenceNo ? addButton(yes, QDialogButtonBox::AcceptRole)
                : addCountingButton(yes, QDialogButtonBox::AcceptRole);
    isSilenceNo ? addCountingButton(no, QDialogButtonBox::RejectRole)
                : addButton(no, QDialogButtonBox::RejectRole);
}
