#include "widgets/dialogs/LogonCredentialsDialog.h"

#include <QCoreApplication>
#include <QDebug>

#include "lmaccess.h"
#include "widgets/dialogs/Notice.h"
#include "winbase.h"

namespace {

// "DOMAIN\user"; empty when Windows does not know.
QString getOsUserNameWithDomain() {
    wchar_t name[259];
    DWORD length = std::size(name);
    if (GetUserNameExW(NameSamCompatible, name, &length)) return QString::fromWCharArray(name);
    qCritical() << "GetUserNameExW failed:" << GetLastError();
    return {};
}

// A name without a domain is never accepted. May have to ask the network.
bool validateOsUserNameAndPassword(const QString& user, const QString& password) {
    const auto parts = user.split('\\');
    if (parts.size() < 2) {
        qDebug("Username was empty while validating for auto logon credentials.");
        return false;
    }
    HANDLE token = nullptr;
    if (!LogonUserW(parts[1].toStdWString().c_str(), parts[0].toStdWString().c_str(),
                    password.toStdWString().c_str(), LOGON32_LOGON_INTERACTIVE, LOGON32_PROVIDER_DEFAULT,
                    &token)) {
        return false;
    }
    CloseHandle(token);
    return true;
}

} // namespace

LogonCredentialsDialog::LogonCredentialsDialog(ResultHandler onResult)
    : EntryDialog(nullptr),
      _onResult(std::move(onResult)),
      _user((addText(tr("QMSG_LOGON_TITLE")), addEntry(tr("QMSG_UIUSER"), "userLineEdit"))),
      _password(addPassword(tr("QMSG_UIPASS"))) {
    // The same words as in the menu: the password is stored for later.
    setWindowTitle(
        QCoreApplication::translate("QAction", "QMSG_UNATTENDED_POPUP_STORE_CREDENTIALS").remove("..."));
    _user->setEnabled(false);
    _user->setText(getOsUserNameWithDomain());
    addButtons(tr("QMSG_OK"), tr("QMSG_CANCEL"));
}

LogonCredentialsDialog::~LogonCredentialsDialog() = default;

void LogonCredentialsDialog::confirm() {
    const auto password = _password->text();
    _password->clear();
    setEnabled(false);
    _check = std::async(std::launch::async, [this, user = _user->text(), password] {
        const bool isRight = validateOsUserNameAndPassword(user, password);
        QMetaObject::invokeMethod(
            this, [=] { onChecked(password, isRight); }, Qt::QueuedConnection);
    });
}

void LogonCredentialsDialog::onChecked(const QString& password, bool isRight) {
    setEnabled(true);
    // The user has closed the dialog during the check.
    if (!isVisible()) return;
    if (isRight) {
        accept();
        _onResult(_user->text().toStdWString(), password.toStdWString());
        return;
    }
    _password->setFocus();
    openBeside(createNotice({}, QCoreApplication::translate("QMessageBox", "QMSG_LOGON_FAIL"),
                            QMessageBox::Ok, this));
}

void LogonCredentialsDialog::done(int result) {
    _password->clear();
    Dialog::done(result);
}

void LogonCredentialsDialog::showEvent(QShowEvent* event) {
    Dialog::showEvent(event);
    _password->setFocus();
}
