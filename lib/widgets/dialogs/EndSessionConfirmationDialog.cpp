#include "widgets/dialogs/EndSessionConfirmationDialog.h"

#include <chrono>

#include <QTimer>

namespace {

constexpr std::chrono::seconds patience(60);

} // namespace

EndSessionConfirmationDialog::EndSessionConfirmationDialog(std::function<void(bool)> onResult,
                                                           QWidget* parent, bool areFilesUnderWay)
    : Dialog(parent) {
    createQuestion(tr("QMSG_ENDSESSION_CONFIRMATION") +
                   (areFilesUnderWay ? '\n' + tr("QMSG_ENDSESSION_LOSES_FILES") : QString()));
    addButton(tr("QMSG_YES"), QDialogButtonBox::AcceptRole);
    addButton(tr("QMSG_NO"), QDialogButtonBox::RejectRole);
    auto* const timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &QDialog::reject);
    timer->start(patience);
    connect(this, &QDialog::finished, [timer, onResult](int answer) {
        timer->stop();
        onResult(answer == Accepted);
    });
}
