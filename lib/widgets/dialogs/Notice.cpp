#include "widgets/dialogs/Notice.h"

#include <QGridLayout>
#include <QLabel>

#include "widgets/Title.h"

QMessageBox* createNotice(const QString& title, const QString& text, QMessageBox::StandardButtons buttons,
                          QWidget* parent) {
    auto* const notice = new QMessageBox(QMessageBox::NoIcon, title, text, buttons, parent);
    notice->setAttribute(Qt::WA_DeleteOnClose);
    notice->setAttribute(Qt::WA_ShowWithoutActivating, !parent->isActiveWindow());
    // Qt leaves room beside the text, as if there were an icon.
    auto* const layout = qobject_cast<QGridLayout*>(notice->layout());
    auto* const label = notice->findChild<QLabel*>("qt_msgbox_label");
    if (!layout || !label) return notice;
    layout->addWidget(label, 0, 0, 1, layout->columnCount());
    label->setMinimumWidth(titleWidth(*notice));
    return notice;
}
