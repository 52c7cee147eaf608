/*
 * Runs a child program through QProcess on a Qt thread and starts it again when it ends. The
 * public methods post their work to that thread; only the keep-alive flag is shared directly. A
 * change to NotRunning drives the rest: it wakes the waiting callers, counts the end and posts a
 * restart or begins a pause. Keep-alive is on from the beginning, so turn it off before ending a
 * child that should stay down.
 */
#include "qt-platform/Process.h"

#include <boost/assert.hpp>

#include <QCoreApplication>
#include <QDir>
#include <QThread>

#include "qt-platform/Posting.h"

namespace {

Q_LOGGING_CATEGORY(category, "Process")

constexpr int mostRestarts = 3;
// Counted from the first end, not from the latest one.
constexpr int restartWindowMs = 10'000;
constexpr int restPauseMs = 300'000;
constexpr int startLimitMs = 3000;

// A program without a folder is only looked for beside this one.
QString wholePath(const std::wstring& path) {
    // A relative path is joined to this program's folder, whatever the current directory is. An
    // absolute path stays as it is.
    return QDir(QCoreApplication::applicationDirPath()).absoluteFilePath(QString::fromStdWString(path));
}

} // namespace

Process::Process(QThread* thread, ProcessType type, const std::wstring& path, const std::wstring& folder,
                 const std::vector<std::wstring>& arguments)
    : _type(type) {
    QStringList list;
    for (const auto& argument : arguments) list << QString::fromStdWString(argument);
    _process.setProgram(wholePath(path));
    _process.setArguments(list);
    // The output of the child goes to the output of this process.
    _process.setProcessChannelMode(QProcess::ForwardedChannels);
    if (folder.empty()) {
        const auto own = QCoreApplication::applicationDirPath();
        qCDebug(category) << "Process path is not defined, current application path is used: " << own;
        _process.setWorkingDirectory(own);
    } else {
        _process.setWorkingDirectory(QString::fromStdWString(folder));
    }
    _keepAliveTimer.setSingleShot(true);
    _keepAliveTimer.setInterval(restPauseMs);

    // Restarts depend on this signal and not on finished(), which Qt doesn't send for a program
    // that failed to start. Such a failure also returns to NotRunning and counts as an end.
    connect(&_process, &QProcess::stateChanged, this, &Process::onStateChanged);
    connect(&_process, qOverload<int, QProcess::ExitStatus>(&QProcess::finished), this, &Process::onFinished);
    connect(&_process, &QProcess::errorOccurred, this, &Process::onErrorOccured);
    connect(&_keepAliveTimer, &QTimer::timeout, this, &Process::onProcessKeepAliveRestart);
    // The process and the timer are children of this object and move with it.
    moveToThread(thread);
    qCDebug(category) << "created on thread" << static_cast<void*>(thread);
}

Process::~Process() {
    _keepAlive = false;
    // Destroying a QProcess kills a child that still runs, and that changes its state. Without
    // this line the signal would reach an object that is half destroyed.
    _process.disconnect(this);
    qCDebug(category, "QProcess is destroyed");
}

void Process::startProcess(bool reportDelay) {
    post(this, category(), "internalStartProcess", [this, reportDelay] {
        internalStartProcess();
        if (!reportDelay) return;
        // Made inside the posted call so that the timer runs on the Qt thread. It only writes a
        // warning and leaves a slow child alone.
        QTimer::singleShot(startLimitMs, this, [this] {
            if (_process.state() != QProcess::Starting) return;
            qCWarning(category) << _process.program() << "has not started within" << startLimitMs << "ms.";
        });
    });
}

void Process::terminateProcess() {
    post(this, category(), "internalTerminateProcess", [this] { internalTerminateProcess(); });
}

void Process::killProcess() {
    post(this, category(), "internalKillProcess", [this] { internalKillProcess(); });
}

// Turning it off also stops a restart that is already posted, because restart() looks at the flag
// again when its call runs. Turning it on starts a child that isn't running.
void Process::setKeepAlive(bool on) {
    _keepAlive = on;
    if (on) restart();
}

// Must not be called on the Qt thread: the posted check could not run while this blocks, and the
// wait would last its full time. Returns false when the time is up.
bool Process::waitForFinished(std::int32_t milliseconds) {
    // Shared with the posted call, which may run or keep the promise after this method has timed
    // out and returned.
    const auto finished = std::make_shared<std::promise<void>>();
    auto result = finished->get_future();
    post(this, category(), "waitForFinished", [this, finished] {
        if (_process.state() == QProcess::NotRunning) {
            finished->set_value();
        } else {
            _waiting.push_back(finished);
        }
    });
    return result.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
}

void Process::internalStartProcess() {
    switch (_type) {
        case ProcessType::Attached:
            qCDebug(category, "Start process");
            _process.start();
            return;
        case ProcessType::Detached:
            qCDebug(category, "Start detached process");
            if (!_process.startDetached()) {
                qCCritical(category) << "Could not start process: " << _process.errorString() << "("
                                     << _process.error() << ")";
            }
            qCInfo(category, "Detached process healthstate checking is not implemented for this OS.");
            return;
    }
    BOOST_ASSERT_MSG(false, "Not supported IProcess::ProcessType");
}

void Process::internalTerminateProcess() {
    switch (_type) {
        case ProcessType::Attached:
            qCDebug(category, "Terminating attached process");
            _process.terminate();
            return;
        case ProcessType::Detached:
            qCDebug(category, "Terminating detached process");
            qCInfo(category, "Detached process termination by signal is not implemented for this OS.");
            return;
    }
    BOOST_ASSERT_MSG(false, "Not supported IProcess::ProcessType");
}

void Process::internalKillProcess() {
    qCDebug(category, "Kill process");
    _process.kill();
}

void Process::onStateChanged(QProcess::ProcessState state) {
    qCInfo(category) << _process.program() << " has changed its state to" << state;
    if (state != QProcess::NotRunning) return;
    // The list is emptied before the promises are set, because a promise can be fulfilled only
    // once.
    for (const auto& waiting : std::exchange(_waiting, {})) waiting->set_value();
    if (!_keepAlive) return;

    // The first end opens the window and counts as 1. Ends 2 and 3 within ten seconds also lead to
    // a restart; the fourth makes the count 4 and begins the pause. An end after the window has
    // expired counts as 1 again, and the next end opens a new window.
    if (!_restartWindow.isValid()) {
        qCDebug(category, "Start measuring time between restarts.");
        _restartWindow.start();
    } else if (_restartWindow.hasExpired(restartWindowMs)) {
        _restartCount = 0;
        _restartWindow.invalidate();
    }
    if (++_restartCount <= mostRestarts) return restart();

    qCInfo(category) << _process.program() << "was stopped unexpectedly for" << mostRestarts
                     << " times, do not start it again for" << restPauseMs << "ms.";
    // Starting an active timer would begin its time anew, so a pause under way is left as it is.
    if (!_keepAliveTimer.isActive()) _keepAliveTimer.start();
}

// Posted for later: Qt reports the end from inside the object that is to start again.
void Process::restart() {
    post(this, category(), "internalStartProcess", [this] {
        // Both may have changed since the call was posted. The state check also makes a second
        // posted restart harmless when the first has already started the child.
        if (_keepAlive && _process.state() == QProcess::NotRunning) internalStartProcess();
    });
}

// Only writes to the log. The decision to restart is made in onStateChanged(), whatever the exit
// code.
void Process::onFinished(int exitCode) {
    if (exitCode == 1) qCDebug(category) << _process.program() << "process stopped unexpectedly, restart it.";
    if (exitCode == 0) qCDebug(category) << _process.program() << "process stopped by itself.";
}

void Process::onErrorOccured(QProcess::ProcessError error) {
    qCCritical(category) << "Error occured with process: " << _process.program() << ", error:" << error << "-"
                         << _process.errorString();
}

void Process::onProcessKeepAliveRestart() {
    // The flag may have been turned off during the pause, which doesn't stop the timer.
    if (!_keepAlive) return;
    qCInfo(category) << "Keep" << _process.program() << "process alive again.";
    // The child gets a fresh allowance: this start, then three quick restarts before the next
    // pause.
    _restartCount = 0;
    _restartWindow.invalidate();
    restart();
}
