#pragma once

#include "common/tasks/IMainLoop.h"

// The main loop of a process with windows: the main thread sleeps in Qt's event loop. Tasks also run while a
// dialog has a loop of its own.
//
// Needs a QApplication. The loop goes on when the last window is closed.
class QtMainLoop final : public common::IMainLoop {
public:
    void run() override;
    void stop() override;
    Watch watch(int descriptor, std::function<void()> onReadable) override;

private:
    bool _isStopped = false;
};
