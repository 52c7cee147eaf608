#pragma once

#include <memory>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QObject>
#include <QThread>

// The Qt thread, or the one for files: runs Qt's event loop until it is told to stop.
class MainThread : public QThread {
public:
    static constexpr int stopLimitMs = 5000;

    MainThread();
    ~MainThread() override;

    // A platform has one, which runs once.
    void startFor(const char* platform);
    // Works off what was handed to the thread before, for at most five seconds. A busy thread can't be ended
    // from outside without harm to the process: it is then left alone, with what it may still use, until the
    // process ends.
    static void stop(std::unique_ptr<MainThread>& thread, std::unique_ptr<QCoreApplication>& application,
                     QDeadlineTimer limit = QDeadlineTimer(stopLimitMs));

    // Ends the event loop behind everything that was posted before.
    void requestStop();
    // False when the thread is still at work by then. It can't be forced, and must not be destroyed.
    bool waitForStopped(QDeadlineTimer limit = QDeadlineTimer(stopLimitMs));

protected:
    void run() override;

private:
    // Stands on the thread itself.
    QObject _lastReceiver;
};
