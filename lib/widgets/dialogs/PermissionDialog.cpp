#include "widgets/dialogs/PermissionDialog.h"

#include <utility>

#include <QKeyEvent>
#include <QWindow>

#include "screen/input/InputDesktop.h"
#include "widgets/Foreground.h"
#include "widgets/Texts.h"

PermissionDialog::PermissionDialog(int seconds, ResultHandler onResult, QWidget* parent)
    : Dialog(parent), _secondsLeft(seconds) {
    connect(&_turns, &QTimer::timeout, this, &PermissionDialog::turn);
    _turns.start(100);
    _timer.setInterval(1000);
    connect(&_timer, &QTimer::timeout, this, &PermissionDialog::tick);
    connect(this, &QDialog::finished, &_timer, &QTimer::stop);
    connect(this, &QDialog::finished, [this, onResult = std::move(onResult)](int answer) {
        onResult(answer == Accepted, _secondsLeft == 0);
    });
}

void PermissionDialog::createPermissionQuestion(const QString& text, const std::string& agentName) {
    const auto name = nameOf(agentName);
    const auto title = tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE");
    _buttonBox = createQuestion(text, name.isEmpty() ? QString() : fill(title, {quote(name)}));
    _buttonBox->installEventFilter(this);
}

QPushButton* PermissionDialog::addButton(const QString& text, QDialogButtonBox::ButtonRole role) {
    auto* const button = _buttonBox->addButton(text, role);
    button->setAutoDefault(false);
    button->setEnabled(role != QDialogButtonBox::AcceptRole);
    return button;
}

QPushButton* PermissionDialog::addCountingButton(const QString& text, QDialogButtonBox::ButtonRole role) {
    _text = text;
    _answer = role == QDialogButtonBox::AcceptRole ? Accepted : Rejected;
    _countingButton = addButton(countingText(), role);
    // The first number is the widest one: the buttons stand still while it counts.
    _countingButton->setMinimumWidth(_countingButton->sizeHint().width());
    // A screen reader would say every number.
    _countingButton->setAccessibleName(countingText());
    return _countingButton;
}

bool PermissionDialog::isSeen() const {
    return windowHandle() && windowHandle()->isExposed() && isDesktopThere();
}

void PermissionDialog::turn() {
    if (!isSeen() || --_turnsLeft > 0) return;
    _turns.stop();
    for (auto* const button : _buttonBox->buttons()) button->setEnabled(true);
}

void PermissionDialog::showEvent(QShowEvent* event) {
    _timer.start();
    Dialog::showEvent(event);
}

void PermissionDialog::keyPressEvent(QKeyEvent* event) {
    const auto text = event->text();
    !text.isEmpty() && text[0].isPrint() ? typeOn(*event) : Dialog::keyPressEvent(event);
}

bool PermissionDialog::eventFilter(QObject* watched, QEvent* event) {
    // It would make the yes the default, and the system may put the mouse there.
    if (watched == _buttonBox && event->type() == QEvent::Show) return true;
    return Dialog::eventFilter(watched, event);
}

void PermissionDialog::tick() {
    // Who is at work is not silent.
    if (!isSeen() || msUntilRest() > 0) return;
    --_secondsLeft;
    _countingButton->setText(countingText());
    if (_secondsLeft == 0) done(_answer);
}

QString PermissionDialog::countingText() const {
    return _text + " (" + QString::number(_secondsLeft) + ')';
}
