#include "widgets/dialogs/PermissionDialog.h"

#include <QWindow>

#include "screen/input/InputDesktop.h"
#include "widgets/Appearance.h"
#include "widgets/Foreground.h"
#include "widgets/Texts.h"

namespace {

constexpr std::chrono::milliseconds turnLength(250);
constexpr int turnsToRead = appearance::reading / turnLength;
// After a hang, the timer may run once before Qt hears what the customer has pressed meanwhile.
static_assert(turnsToRead > 1);
constexpr int turnsPerSecond = std::chrono::seconds(1) / turnLength;

} // namespace

PermissionDialog::PermissionDialog(std::string agentName, std::chrono::seconds patience,
                                   ResultHandler onResult, QWidget* parent)
    : Dialog(parent),
      _agentName(std::move(agentName)),
      _onResult(std::move(onResult)),
      _secondsLeft(static_cast<int>(patience.count())) {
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
    // Wide enough for the first number, so that the buttons do not move during the countdown.
    _counting->setMinimumWidth(_counting->sizeHint().width());
    // A screen reader would say every number.
    _counting->setAccessibleName(countingText());
}

void PermissionDialog::showEvent(QShowEvent* event) {
    _turnsSeen = 0;
    _yes->setEnabled(false);
    _timer.start(turnLength);
    Dialog::showEvent(event);
}

bool PermissionDialog::isSeen() const {
    return windowHandle()->isExposed() && isDesktopThere();
}

void PermissionDialog::turn() {
    _turnsSeen = isSeen() ? _turnsSeen + 1 : 0;
    _yes->setEnabled(_turnsSeen >= turnsToRead);
    if (_turnsSeen == 0 || isCustomerAtWork() || ++_silentTurns % turnsPerSecond != 0) return;
    --_secondsLeft;
    _counting->setText(countingText());
    if (_secondsLeft == 0) done(_afterSilence);
}

QString PermissionDialog::countingText() const {
    return _countingText + " (" + QString::number(_secondsLeft) + ')';
}
