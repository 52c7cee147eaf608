/*
 * Runs a Qt event loop on its own thread and ends it in order. A stop request travels through the
 * same event queue as the other work, so what was posted earlier runs first. If the loop doesn't
 * end in time, the thread is given up instead of destroyed.
 */
#include "qt-platform/MainThread.h"

#include <openssl/crypto.h>

#include <QLoggingCategory>

#include "qt-platform/Posting.h"
#include "windows.h"

namespace {

Q_LOGGING_CATEGORY(category, "MainThread")

} // namespace

MainThread::MainThread() {
    // A QThread object belongs to the thread that made it, not to the one it runs. This receiver
    // is moved so that calls posted to it run inside the loop.
    _lastReceiver.moveToThread(this);
    qCDebug(category, "created");
}

MainThread::~MainThread() {
    qCDebug(category, "destroyed");
}

void MainThread::startFor(const char* platform) {
    if (isRunning()) {
        qWarning("%s cannot be started more than once", platform);
        return;
    }
    qDebug("starting");
    start();
}

void MainThread::stop(std::unique_ptr<MainThread>& thread, std::unique_ptr<QCoreApplication>& application,
                      QDeadlineTimer limit) {
    if (!thread || !thread->isRunning()) return;
    qDebug("stopping");
    // Handles what is already queued for the calling thread before that thread blocks in the wait.
    QCoreApplication::processEvents();
    thread->requestStop();
    if (thread->waitForStopped(limit)) return;

    qWarning("failed to wait for stopped state, terminating");
    // Destroying a QThread that still runs ends the process with a fatal error. Both pointers are
    // therefore released without a delete, and the caller finds them empty.
    static_cast<void>(thread.release());
    static_cast<void>(application.release());
}

void MainThread::requestStop() {
    post(&_lastReceiver, category(), "quit", [this] { quit(); });
}

bool MainThread::waitForStopped(QDeadlineTimer limit) {
    qCDebug(category, "waiting to main loop to stop");
    if (wait(limit)) return true;
    qCWarning(category, "main loop didn't stop in %d ms, and had to be terminated", stopLimitMs);
    return false;
}

void MainThread::run() {
    qCDebug(category, "starting main loop on thread: %u", GetCurrentThreadId());
    const auto result = exec();
    qCDebug(category, "main loop finished with result %d", result);
    // Destroy the released objects now, then OpenSSL's data of this thread. The process may end before the
    // thread's own clean-up.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    OPENSSL_thread_stop();
}
