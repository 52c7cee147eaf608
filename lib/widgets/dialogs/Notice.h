#pragma once

#include <QMessageBox>

// A message box with a text and the buttons below it, which deletes itself when it is closed. Whoever has
// turned to another window meanwhile keeps the keyboard.
QMessageBox* createNotice(const QString& title, const QString& text, QMessageBox::StandardButtons buttons,
                          QWidget* parent);
