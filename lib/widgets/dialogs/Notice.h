#pragma once

#include <QMessageBox>

// Opens a window that deletes itself when it is closed, and leaves all others usable: nothing that is asked
// or chosen keeps the customer from pausing or leaving.
void openBeside(QDialog* dialog);
// Whether it is still open, and then brings it to the front.
bool comesBack(QDialog* dialog);

// A message box with a text and the buttons below it, for openBeside. It does not take the
// keyboard from another window.
QMessageBox* createNotice(const QString& title, const QString& text, QMessageBox::StandardButtons buttons,
                          QWidget* parent);
