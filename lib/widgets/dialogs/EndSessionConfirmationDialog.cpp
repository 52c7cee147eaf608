#include "widgets/dialogs/EndSessionConfirmationDialog.h"

#include <chrono>

#include <QTimer>

namespace {

constexpr std::chrono::seconds patience(60);
constexpr int closed = -1;

} // namespace

EndSessionConfirmationDialog::EndSessionConfirmationDialog(std::function<void(bool)> onResult,
                                                           QWidget* parent, bool areFilesUnderWay)
    : Dialog(parent) {
    // Who closes it has answered nothing: only other programs do so.
    setWindowFlag(Qt::WindowCloseButtonHint, false);
    // Escape asks for this, and a Return may follow from who was writing.
    createGraveQuestion(tr("QMSG_ENDSESSION_CONFIRMATION") +
                            (areFilesUnderWay ? '\n' + tr("QMSG_ENDSESSION_LOSES_FILES") : QString()),
                        tr("QMSG_YES"), tr("QMSG_NO"));
    // Whoever has asked makes a pause of silence before that.
    auto* const timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &QDialog::reject);
    connect(this, &QDialog::finished, timer, &QTimer::stop);
    timer->start(patience);
    connect(this, &QDialog::finished, [onResult](int answer) {
        if (answer != closed) onResult(answer == Accepted);
    });
}

void EndSessionConfirmationDialog::closeEvent(QCloseEvent*) {
    done(closed);
}
