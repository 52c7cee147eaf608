#pragma once

#include <QFormLayout>
#include <QLineEdit>

#include "widgets/dialogs/Dialog.h"

// A dialog with a text, entries below it, and two buttons, of which the first one confirms.
class EntryDialog : public Dialog {
    Q_OBJECT

protected:
    explicit EntryDialog(QWidget* parent);

    QLabel* addText(const QString& text);
    QLineEdit* addEntry(const QString& label, const char* name, int width = 300);
    QLineEdit* addPassword(const QString& label);
    // Adds the last row. The first button calls confirm(), which closes the dialog or leaves it open.
    void addButtons(const QString& ok, const QString& cancel);

    virtual void confirm() = 0;

private:
    QFormLayout* const _layout;
};
