#include "widgets/dialogs/PermissionDialog.h"

#include <QWindow>

#include "screen/input/InputDesktop.h"
#include "widgets/Foreground.h"
#include "widgets/Texts.h"

namespace {

constexpr int turnMs = 250;
// More than one: after a hang the timer may run before what was pressed meanwhile is heard.
constexpr int turnsUntilYes = 2;
constexpr int turnsPerSecond = 1000 / turnMs;

} // namespace

PermissionDialog::PermissionDialog(std::string agentName, int seconds, ResultHandler onResult,
                                   QWidget* parent)
    : Dialog(parent),
      _agentName(std::move(agentName)),
      _onResult(std::move(onResult)),
      _secondsLeft(seconds) {
    connect(&_timer, &QTimer::timeout, this, &PermissionDialog::turn);
    connect(this, &QDialog::finished, [this](int answer) {
        _timer.stop();
        _onResult(answer == Accepted, _secondsLeft == 0);
    });
}

QString PermissionDialog::arrival() const {
    const auto name = nameOf(_agentName);
    const auto title = tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE");
    return name.isEmpty() ? QString() : fill(title, {quote(name)});
}

void PermissionDialog::addAnswers(const QString& yes, const QString& no, DialogCode afterSilence) {
    _yes = addButton(yes, QDialogButtonBox::AcceptRole);
    auto* const refusal = addButton(no, QDialogButtonBox::RejectRole);
    _afterSilence = afterSilence;
    _counting = afterSilence == Accepted ? _yes : refusal;
    _countingText = _counting->text();
    _counting->setText(countingText());
    // The first number is the widest one: the buttons stand still while it counts.
    _counting->setMinimumWidth(_counting->sizeHint().width());
    // A screen reader would say every number.
    _counting->setAccessibleName(countingText());
}

void PermissionDialog::showEvent(QShowEvent* event) {
    _turnsSeen = 0;
    _yes->setEnabled(false);
    _timer.start(turnMs);
    Dialog::showEvent(event);
}

bool PermissionDialog::isSeen() const {
    return windowHandle()->isExposed() && isDesktopThere();
}

void PermissionDialog::turn() {
    _turnsSeen = isSeen() ? _turnsSeen + 1 : 0;
    _yes->setEnabled(_turnsSeen >= turnsUntilYes);
    if (_turnsSeen == 0 || isCustomerAtWork() || ++_silentTurns % turnsPerSecond != 0) return;
    --_secondsLeft;
    _counting->setText(countingText());
    if (_secondsLeft == 0) done(_afterSilence);
}

QString PermissionDialog::countingText() const {
    return _countingText + " (" + QString::number(_secondsLeft) + ')';
}
