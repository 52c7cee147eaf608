#include "widgets/dialogs/JoinASessionDialog.h"

#include <QRegularExpression>

namespace {

constexpr int entryWidth = 250;
constexpr int labelFontSize = 10;
constexpr int keyFontSize = 12;

void setFontSize(QWidget& widget, int size) {
    auto font = widget.font();
    font.setPointSize(size);
    widget.setFont(font);
}

} // namespace

JoinASessionDialog::JoinASessionDialog(std::function<void(const std::string&)> onResult)
    : EntryDialog(nullptr),
      _onResult(std::move(onResult)),
      _key(addEntry(tr("QMSG_UNATTENDED_PINCODE_ENTER"), "supportKeyLineEdit", entryWidth)) {
    setWindowTitle(tr("QMSG_UNATTENDED_PINCODE_TITLE"));
    setFontSize(*_key, keyFontSize);
    _key->setAlignment(Qt::AlignCenter);
    _key->setInputMask("999-999-999");
    // After a click behind the last digit, the next one still follows it.
    connect(_key, &QLineEdit::cursorPositionChanged, this, [this](int, int position) {
        const int end = _key->displayText().indexOf(' ');
        if (end >= 0 && position > end && !_key->hasSelectedText()) _key->setCursorPosition(end);
    });
    auto* const label = static_cast<QFormLayout*>(layout())->labelForField(_key);
    label->setObjectName("supportKeyLabel");
    setFontSize(*label, labelFontSize);
    label->setMinimumHeight(_key->sizeHint().height());
    addButtons(tr("QMSG_OK"), tr("QMSG_CANCEL"));
}

void JoinASessionDialog::confirm() {
    static const QRegularExpression whole("^[0-9]{3}-[0-9]{3}-[0-9]{3}$");
    auto key = _key->text();
    if (!whole.match(key).hasMatch()) return;
    accept();
    _onResult(key.remove('-').toStdString());
}

void JoinASessionDialog::done(int result) {
    _key->clear();
    Dialog::done(result);
}

void JoinASessionDialog::showEvent(QShowEvent* event) {
    Dialog::showEvent(event);
    _key->setFocus();
    _key->setCursorPosition(0);
}
