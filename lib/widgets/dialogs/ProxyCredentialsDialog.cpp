#include "widgets/dialogs/ProxyCredentialsDialog.h"

#include <QFormLayout>
#include <QLoggingCategory>
#include <QMessageBox>

#include "widgets/Texts.h"

namespace {

Q_LOGGING_CATEGORY(category, "ProxyDialog")

constexpr int spacing = 12;
constexpr int entryWidth = 300;

} // namespace

ProxyCredentialsDialog::ProxyCredentialsDialog(ResultHandler onResult, QWidget* parent)
    : Dialog(parent),
      _onResult(std::move(onResult)),
      _title(new QLabel(this)),
      _user(new QLineEdit(this)),
      _password(new QLineEdit(this)) {
    setObjectName(metaObject()->className());
    _title->setObjectName("titleLabel");
    _title->setTextFormat(Qt::PlainText);
    _title->setWordWrap(true);
    _user->setObjectName("userLineEdit");
    _user->setMinimumWidth(entryWidth);
    _password->setObjectName("passwordLineEdit");
    _password->setMinimumWidth(entryWidth);
    _password->setEchoMode(QLineEdit::Password);

    auto* const buttonBox = new QDialogButtonBox(this);
    auto* const confirmButton = buttonBox->addButton(tr("QMSG_OK"), QDialogButtonBox::AcceptRole);
    confirmButton->setObjectName("confirmButton");
    confirmButton->setDefault(true);
    auto* const cancelButton = buttonBox->addButton(tr("QMSG_CANCEL"), QDialogButtonBox::RejectRole);
    cancelButton->setObjectName("cancelButton");
    connect(buttonBox, &QDialogButtonBox::accepted, this, &ProxyCredentialsDialog::confirm);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const layout = new QFormLayout(this);
    layout->setSpacing(spacing);
    layout->setContentsMargins(spacing, spacing, spacing, spacing);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addRow(_title);
    layout->addRow(tr("QMSG_UIUSER"), _user);
    layout->addRow(tr("QMSG_UIPASS"), _password);
    layout->addRow(buttonBox);
    for (auto* const entry : {_user, _password}) {
        layout->labelForField(entry)->setMinimumHeight(entry->sizeHint().height());
    }
}

void ProxyCredentialsDialog::setProxyInfo(const QString& proxy) {
    _title->setText(fill(tr("QMSG_PROXY_TITLE"), {'(' + proxy + ')'}));
}

void ProxyCredentialsDialog::confirm() {
    if (!_user->text().isEmpty() && !_password->text().isEmpty()) {
        accept();
        return;
    }
    auto* const notice =
        new QMessageBox(QMessageBox::NoIcon, {}, tr("QMSG_PROXY_EMPTY_CREDENTIALS"), QMessageBox::Ok, this);
    notice->setAttribute(Qt::WA_DeleteOnClose);
    notice->open();
}

void ProxyCredentialsDialog::done(int result) {
    if (!isVisible()) return;
    const bool isCancelled = result != Accepted;
    const auto user = isCancelled ? std::wstring() : _user->text().toStdWString();
    const auto password = isCancelled ? std::wstring() : _password->text().toStdWString();
    _user->clear();
    _password->clear();
    Dialog::done(result);
    _onResult(isCancelled, user, password);
}

void ProxyCredentialsDialog::closeEvent(QCloseEvent* event) {
    qCDebug(category, "Window Closed.");
    Dialog::closeEvent(event);
}
