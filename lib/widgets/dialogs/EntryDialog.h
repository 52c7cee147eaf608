#pragma once

#include <QFormLayout>
#include <QLineEdit>

#include "widgets/dialogs/Dialog.h"

// A dialog to type something in: a text, the entries below it, and two buttons, of which the first confirms.
class EntryDialog : public Dialog {
    Q_OBJECT

protected:
    explicit EntryDialog(QWidget* parent);

    QLabel* addText(const QString& text);
    QLineEdit* addEntry(const QString& label, const char* name, int width = 300);
    QLineEdit* addPassword(const QString& label);
    // The last row. The dialog stays open until confirm() accepts.
    void addButtons(const QString& ok, const QString& cancel);

    virtual void confirm() = 0;

private:
    QFormLayout* const _layout;
};
