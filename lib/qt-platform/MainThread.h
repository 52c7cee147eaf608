#pragma once

#include <QObject>
#include <QThread>

// The Qt thread: runs Qt's event loop until it is told to stop.
class MainThread : public QThread {
public:
    MainThread();
    ~MainThread() override;

    // Ends the event loop behind everything that was posted before.
    void requestStop();
    // False when the thread is still at work after five seconds. It can't be forced then, and must not be
    // destroyed.
    bool waitForStopped();

protected:
    void run() override;

private:
    // Stands on the thread itself.
    QObject _lastReceiver;
};
