#pragma once

#include <memory>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QObject>
#include <QThread>

// A thread with Qt's event loop: the Qt thread, the thread for links, or one for files.
class MainThread : public QThread {
public:
    static constexpr int stopLimitMs = 5000;

    MainThread();
    ~MainThread() override;

    // Starts the thread of a platform. It can run only once.
    void startFor(const char* platform);
    // Waits up to five seconds until the posted work is done. A thread that is still busy can't be ended
    // safely. It is left alone, with everything it uses, until the process ends.
    static void stop(std::unique_ptr<MainThread>& thread, std::unique_ptr<QCoreApplication>& application,
                     QDeadlineTimer limit = QDeadlineTimer(stopLimitMs));

    // Ends the event loop after everything that was posted before.
    void requestStop();
    // Returns false when the thread is still at work at the time limit. It must not be destroyed then.
    bool waitForStopped(QDeadlineTimer limit = QDeadlineTimer(stopLimitMs));

protected:
    void run() override;

private:
    // Lives on the thread itself.
    QObject _lastReceiver;
};
