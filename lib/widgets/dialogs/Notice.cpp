#include "widgets/dialogs/Notice.h"

#include <QGridLayout>
#include <QGuiApplication>
#include <QLabel>

#include "widgets/dialogs/Dialog.h"

void openBeside(QDialog* dialog) {
    // The text stands in the last column.
    if (auto* const layout = qobject_cast<QGridLayout*>(dialog->layout());
        layout && qobject_cast<QMessageBox*>(dialog)) {
        layout->setColumnMinimumWidth(layout->columnCount() - 1, titleWidth(*dialog));
    }
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowModality(Qt::NonModal);
    dialog->show();
}

bool comesBack(QDialog* dialog) {
    if (!dialog || !dialog->isVisible()) return false;
    dialog->raise();
    dialog->activateWindow();
    return true;
}

QMessageBox* createNotice(const QString& title, const QString& text, QMessageBox::StandardButtons buttons,
                          QWidget* parent) {
    auto* const notice = new QMessageBox(QMessageBox::NoIcon, title, text, buttons, parent);
    if (title.isEmpty()) notice->setAccessibleName(QGuiApplication::applicationDisplayName());
    // Return must not press the yes, which can't be taken back.
    if (buttons & QMessageBox::No) notice->setDefaultButton(QMessageBox::No);
    notice->setAttribute(Qt::WA_ShowWithoutActivating, !parent->isActiveWindow());
    // Qt would leave room for an icon beside the text.
    auto* const layout = qobject_cast<QGridLayout*>(notice->layout());
    auto* const label = notice->findChild<QLabel*>("qt_msgbox_label");
    if (layout && label) layout->addWidget(label, 0, 0, 1, layout->columnCount());
    return notice;
}
