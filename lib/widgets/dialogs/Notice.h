#pragma once

#include <QMessageBox>

// Dialogs that block no other window, so that the customer can always pause or end the session.

// Opens a dialog, which deletes itself when it is closed.
void openBeside(QDialog* dialog);
// Brings a dialog to the front that is still open. False when it is not.
bool comesBack(QDialog* dialog);

// A message box to be shown by openBeside. It does not take the keyboard from another window.
QMessageBox* createNotice(const QString& title, const QString& text, QMessageBox::StandardButtons buttons,
                          QWidget* parent);
