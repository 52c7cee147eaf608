#pragma once

#include <memory>

#include <QCoreApplication>

// Makes Qt's application object for a process without windows. The arguments must outlive it.
//
// It loads no Qt plugins. Such a process would only load those that watch the computer's networks, with a
// thread of their own, and the client does not use them.
std::unique_ptr<QCoreApplication> createCoreApplication(int& argumentCount, char** argumentValues);
