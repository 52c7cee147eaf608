#include "widgets/dialogs/PermissionDialog.h"

#include <utility>

#include <QCursor>
#include <QKeyEvent>

#include "widgets/Texts.h"
#include "widgets/sharing/InFront.h"

namespace {

// In seconds, for somebody who reads.
constexpr int longestThought = 60;

} // namespace

PermissionDialog::PermissionDialog(int seconds, ResultHandler onResult, QWidget* parent)
    : Dialog(parent),
      _guard(new HurryGuard(this, HurryGuard::Opened::ByItself)),
      _seconds(seconds),
      _secondsLeft(seconds) {
    installEventFilter(this);
    _timer.setInterval(1000);
    connect(&_timer, &QTimer::timeout, this, &PermissionDialog::tick);
    connect(this, &QDialog::finished, &_timer, &QTimer::stop);
    connect(this, &QDialog::finished, [this, onResult = std::move(onResult)](int answer) {
        onResult(answer == Accepted, _secondsLeft == 0);
    });
}

void PermissionDialog::createPermissionQuestion(const QString& text, const std::string& agentName) {
    const auto agent = nameOf(agentName);
    const auto arrival = tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE");
    _buttonBox = createQuestion(text, agent.isEmpty() ? QString() : fill(arrival, {quote(agent)}));
    _buttonBox->installEventFilter(this);
}

QPushButton* PermissionDialog::addButton(const QString& text, QDialogButtonBox::ButtonRole role) {
    auto* const button = _buttonBox->addButton(text, role);
    button->installEventFilter(this);
    button->setAutoDefault(false);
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

void PermissionDialog::showEvent(QShowEvent* event) {
    _mouse = QCursor::pos();
    // It may come back after somebody has put it aside.
    runTime();
    Dialog::showEvent(event);
}

void PermissionDialog::keyPressEvent(QKeyEvent* event) {
    const auto text = event->text();
    if (!text.isEmpty() && text[0].isPrint() && !text[0].isSpace()) setFocus(Qt::OtherFocusReason);
    Dialog::keyPressEvent(event);
}

bool PermissionDialog::eventFilter(QObject* watched, QEvent* event) {
    const auto type = event->type();
    // It would make the yes the default, and the system may put the mouse there.
    if (watched == _buttonBox && type == QEvent::Show) return true;
    // A key that comes too early to count still tells by its release that somebody is there.
    if (type == QEvent::KeyPress || type == QEvent::KeyRelease || type == QEvent::MouseButtonPress ||
        type == QEvent::NonClientAreaMouseButtonPress) {
        touch();
    }
    return Dialog::eventFilter(watched, event);
}

void PermissionDialog::touch() {
    waitForAnswer();
    Q_EMIT touched();
}

void PermissionDialog::waitForAnswer() {
    _isSomebodyThere = true;
    _secondsLeft = longestThought;
    runTime();
}

void PermissionDialog::setSilenceYes(bool isYes) {
    if (std::exchange(_isSilenceYes, isYes) == isYes || _isSomebodyThere) return;
    _secondsLeft = _seconds;
    runTime();
}

void PermissionDialog::runTime() {
    const bool isRunning = _answer == Rejected || (_isSilenceYes && !_isSomebodyThere);
    isRunning ? _timer.start() : _timer.stop();
    const auto text = isRunning && !_isSomebodyThere ? countingText() : _text;
    _countingButton->setText(text);
    _countingButton->setAccessibleName(text);
}

void PermissionDialog::tick() {
    if (!isVisible()) return;
    // Who reads slowly follows the lines with it.
    const auto mouse = QCursor::pos();
    if (std::exchange(_mouse, mouse) != mouse && geometry().contains(mouse)) touch();
    // Who has gone away from the question has not answered it, and finds it with all its time.
    const int all = _isSomebodyThere ? longestThought : _seconds;
    _secondsLeft = canBeRead(*this) && isWholeOnScreen(*this) ? _secondsLeft - 1 : all;
    // Nobody is hurried before the end.
    _countingButton->setText(_secondsLeft > _seconds ? _text : countingText());
    if (_secondsLeft == 0) done(_answer);
}

QString PermissionDialog::countingText() const {
    return _text + " (" + QString::number(_secondsLeft) + ')';
}
