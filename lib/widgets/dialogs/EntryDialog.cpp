#include "widgets/dialogs/EntryDialog.h"

namespace {

constexpr int spacing = 12;

} // namespace

EntryDialog::EntryDialog(QWidget* parent) : Dialog(parent), _layout(new QFormLayout(this)) {
    _layout->setSpacing(spacing);
    _layout->setContentsMargins(spacing, spacing, spacing, spacing);
}

QLabel* EntryDialog::addText(const QString& text) {
    auto* const label = new QLabel(text, this);
    label->setObjectName("titleLabel");
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    _layout->addRow(label);
    return label;
}

QLineEdit* EntryDialog::addEntry(const QString& label, const char* name, int width) {
    auto* const entry = new QLineEdit(this);
    entry->setObjectName(name);
    entry->setMinimumWidth(width);
    _layout->addRow(label, entry);
    _layout->labelForField(entry)->setMinimumHeight(entry->sizeHint().height());
    return entry;
}

QLineEdit* EntryDialog::addPassword(const QString& label) {
    auto* const entry = addEntry(label, "passwordLineEdit");
    entry->setEchoMode(QLineEdit::Password);
    return entry;
}

void EntryDialog::addButtons(const QString& ok, const QString& cancel) {
    setObjectName(metaObject()->className());
    auto* const buttonBox = new QDialogButtonBox(this);
    auto* const confirmButton = buttonBox->addButton(ok, QDialogButtonBox::AcceptRole);
    confirmButton->setObjectName("confirmButton");
    confirmButton->setDefault(true);
    buttonBox->addButton(cancel, QDialogButtonBox::RejectRole)->setObjectName("cancelButton");
    connect(buttonBox, &QDialogButtonBox::accepted, this, [this] { confirm(); });
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    _layout->addRow(buttonBox);
}
