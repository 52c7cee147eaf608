/*
 * Sets up three questions to the customer on top of PermissionDialog. Each constructor passes the
 * agent's name and the result handler on to the base, then adds its own texts and answers. The
 * last argument of addAnswers is the result that silence gives: the first two dialogs pass
 * Rejected, while remote control lets its caller choose.
 */
#include "widgets/dialogs/PermissionDialogs.h"

#include <utility>

#include "widgets/Appearance.h"
#include "widgets/Texts.h"

FileBrowserPermissionDialog::FileBrowserPermissionDialog(const std::string& agentName, ResultHandler onResult,
                                                         QWidget* parent)
    : PermissionDialog(agentName, appearance::untilNo, std::move(onResult), parent) {
    createQuestion(tr("QMSG_FILEBROWSER_PERMISSION"), arrival());
    addAnswers(tr("QMSG_ALLOW"), tr("QMSG_DECLINE"), Rejected);
}

UnattendedPermissionDialog::UnattendedPermissionDialog(const std::string& agentName, ResultHandler onResult,
                                                       QWidget* parent)
    : PermissionDialog(agentName, appearance::untilNo, std::move(onResult), parent) {
    setWindowTitle(tr("QMSG_UNATTENDED_PERMISSION_TITLE"));
    createQuestion(tr("QMSG_UNATTENDED_PERMISSION_TEXT1"), arrival());
    addAnswers(tr("QMSG_UNATTENDED_PERMISSION_ALLOW"), tr("QMSG_DECLINE"), Rejected);
}

RemoteControlPermissionDialog::RemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo,
                                                             ResultHandler onResult, QWidget* parent)
    : PermissionDialog(agentName, appearance::untilYes, std::move(onResult), parent) {
    const auto name = nameOf(agentName);
    // An empty name is replaced by a translated word, which gets no quotes. Title and text share
    // this value, so they always speak of the same agent.
    const QStringList agent{name.isEmpty() ? tr("QMSG_MESSAGE_EXPERT") : quote(name)};
    setWindowTitle(fill(tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE"), agent));
    createQuestion(fill(tr("QMSG_UNATTENDED_START_RC_PERMISSION_TEXT"), agent));
    // The base gets untilYes in either case; isSilenceNo changes only the result that silence
    // gives here.
    addAnswers(tr("QMSG_UNATTENDED_START_RC_PERMISSION_ALLOW"),
               tr("QMSG_UNATTENDED_START_RC_PERMISSION_DECLINE"), isSilenceNo ? Rejected : Accepted);
}
