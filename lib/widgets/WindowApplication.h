#pragma once

#include <memory>
#include <string>

#include <QApplication>

// Qt's application object for a process with windows, with their style, their icon and their texts. The
// language is one such as "de" or "pt-BR"; English takes the place of a language that has no texts. The
// arguments must outlive the object.
std::unique_ptr<QApplication> createWindowApplication(int& argumentCount, char** argumentValues,
                                                      const std::string& language);

// Without a screen, Qt ends a process that makes a window.
bool hasScreen();
