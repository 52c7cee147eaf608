#pragma once

#include <memory>
#include <string>

#include <QApplication>

// Qt's application object for a process with windows: their style, their icon, and the texts of a language,
// such as "de" or "pt-BR". English takes the place of one that we don't speak. Qt keeps pointing at the
// arguments.
std::unique_ptr<QApplication> createWindowApplication(int& argumentCount, char** argumentValues,
                                                      const std::string& language);

// Where there is none, Qt ends the process that wants to show something.
bool hasScreen();
