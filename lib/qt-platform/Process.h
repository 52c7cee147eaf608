#pragma once

#include <atomic>
#include <future>
#include <string>
#include <vector>

#include <QElapsedTimer>
#include <QObject>
#include <QProcess>
#include <QTimer>

#include "qt-platform/IProcess.h"

class Process final : public QObject, public IProcess {
public:
    Process(QThread* thread, ProcessType type, const std::wstring& path, const std::wstring& folder,
            const std::vector<std::wstring>& arguments);
    ~Process() override;

    void startProcess(bool reportDelay) override;
    void terminateProcess() override;
    void killProcess() override;
    void setKeepAlive(bool on) override;
    bool waitForFinished(std::int32_t milliseconds) override;

private:
    // All members but the flag are used on the Qt thread.
    void internalStartProcess();
    void internalTerminateProcess();
    void internalKillProcess();
    void restart();
    void onStateChanged(QProcess::ProcessState state);
    void onFinished(int exitCode);
    void onErrorOccured(QProcess::ProcessError error);
    void onProcessKeepAliveRestart();

    QProcess _process{this};
    const ProcessType _type;
    std::atomic<bool> _keepAlive{true};
    // How often the child has ended since the time window began.
    int _restartCount = 0;
    QElapsedTimer _restartWindow;
    // The pause after too many ends.
    QTimer _keepAliveTimer{this};
    std::vector<std::shared_ptr<std::promise<void>>> _waiting;
};
