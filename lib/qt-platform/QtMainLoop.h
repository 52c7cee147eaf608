#pragma once

#include "common/tasks/IMainLoop.h"

// The main thread sleeps in Qt's event loop, for a process with windows. Tasks and window messages also go on
// while a dialog runs a loop of its own.
//
// There has to be a QApplication first. That the last window was closed does not end this loop.
class QtMainLoop final : public common::IMainLoop {
public:
    void run() override;
    void stop() override;
    Watch watch(int descriptor, std::function<void()> onReadable) override;

private:
    bool _isStopped = false;
};
