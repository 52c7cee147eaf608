#pragma once

#include <QDir>
#include <QFileDialog>

// Where files go unless somebody chooses another place.
QDir downloadsFolder();

// Where the customer chooses a file, for openBeside.
QFileDialog* createFileDialog(QWidget* parent);
