#pragma once

#include <memory>

#include <QCoreApplication>

// Qt's application object for a process without windows. Qt keeps pointing at the arguments.
//
// It goes without Qt's plugins. The only ones that such a process would load watch the computer's networks,
// from a thread of their own and for nobody: whether a server can be reached shows when it is called.
std::unique_ptr<QCoreApplication> createCoreApplication(int& argumentCount, char** argumentValues);
