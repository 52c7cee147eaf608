#pragma once

#include <QDir>
#include <QFileDialog>

// The folder for files from the technician, unless the customer chooses another one.
QDir downloadsFolder();

// A dialog in which the customer chooses a file. To be shown by openBeside.
QFileDialog* createFileDialog(QWidget* parent);
