#pragma once

#include <QFileDialog>

// Where the customer chooses a file, for openBeside.
QFileDialog* createFileDialog(QWidget* parent);
