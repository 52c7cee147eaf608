/*
 * Asks for the credentials of a proxy and passes them to a result handler. A caller names the
 * proxy with setProxyInfo, adds setRefusedUser after a failed logon, and shows the dialog. An
 * accepted and a cancelled dialog both end in done, which empties the fields and calls the
 * handler.
 */
#include "widgets/dialogs/ProxyCredentialsDialog.h"

#include <QLoggingCategory>
#include <QShowEvent>

#include "widgets/Texts.h"
#include "widgets/dialogs/Notice.h"

namespace {

Q_LOGGING_CATEGORY(category, "ProxyDialog")

} // namespace

ProxyCredentialsDialog::ProxyCredentialsDialog(ResultHandler onResult, QWidget* parent)
    : EntryDialog(parent),
      _onResult(std::move(onResult)),
      _title(addText({})),
      _user(addEntry(tr("QMSG_UIUSER"), "userLineEdit")),
      _password(addPassword(tr("QMSG_UIPASS"))) {
    addButtons(tr("QMSG_OK"), tr("QMSG_CANCEL"));
}

void ProxyCredentialsDialog::setProxyInfo(const std::string& proxy) {
    _proxy = nameOf(proxy).remove(' ');
    _title->setText(fill(tr("QMSG_PROXY_TITLE"), {'(' + _proxy + ')'}));
}

void ProxyCredentialsDialog::setRefusedUser(const std::wstring& user) {
    // This goes in front of the present title, so setProxyInfo has to come first: it replaces the
    // whole title and would drop this line.
    _title->setText(tr("QMSG_LOGON_FAIL") + '\n' + _title->text());
    _user->setText(QString::fromStdWString(user));
}

// The proxy's name may come with blanks.
bool ProxyCredentialsDialog::isFor(const std::string& proxy) const {
    return nameOf(proxy).remove(' ') == _proxy;
}

bool ProxyCredentialsDialog::isBeingFilled() const {
    // QLineEdit::setText resets the modified flag, so a name filled in by setRefusedUser does not
    // count as typing.
    return isVisible() && (_user->isModified() || _password->isModified());
}

void ProxyCredentialsDialog::confirm() {
    // With a field empty, the dialog stays open under the notice and the handler is not called
    // yet.
    if (!_user->text().isEmpty() && !_password->text().isEmpty()) {
        accept();
        return;
    }
    openBeside(createNotice({}, tr("QMSG_PROXY_EMPTY_CREDENTIALS"), QMessageBox::Ok, this));
}

void ProxyCredentialsDialog::done(int result) {
    // A further call on a hidden dialog ends here, which keeps the handler to one call per
    // showing.
    if (!isVisible()) return;
    const bool isCancelled = result != Accepted;
    // Both texts are copied before the fields are cleared, so that the password does not stay in
    // the hidden dialog.
    const auto user = isCancelled ? std::wstring() : _user->text().toStdWString();
    const auto password = isCancelled ? std::wstring() : _password->text().toStdWString();
    _user->clear();
    _password->clear();
    Dialog::done(result);
    // Comes last, so that nothing the handler puts into the fields is cleared again.
    _onResult(isCancelled, user, password);
}

void ProxyCredentialsDialog::showEvent(QShowEvent* event) {
    Dialog::showEvent(event);
    // A spontaneous event comes from the window system, as when a minimised window returns. The
    // focus then stays where the customer left it.
    if (event->spontaneous()) return;
    (_user->text().isEmpty() ? _user : _password)->setFocus();
}

void ProxyCredentialsDialog::closeEvent(QCloseEvent* event) {
    qCDebug(category, "Window Closed.");
    Dialog::closeEvent(event);
}
