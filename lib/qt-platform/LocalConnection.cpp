#include "qt-platform/LocalConnection.h"

#include <filesystem>
#include <memory>

#include <QDeadlineTimer>
#include <QFile>
#include <QLocalSocket>

#include "PipePath.h"
#include "common/Folders.h"
#include "psapi.h"
#include "windows.h"

namespace {

constexpr int LastWriteLimitMs = 1000;

std::filesystem::path executableOf(DWORD processId) {
    const std::unique_ptr<void, decltype(&CloseHandle)> process(
        OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, processId), &CloseHandle);
    std::wstring path(4096, L'\0');
    if (!process) return {};
    path.resize(GetModuleFileNameExW(process.get(), nullptr, path.data(), static_cast<DWORD>(path.size())));
    return path;
}

} // namespace

void connectToServer(QLocalSocket& socket, const std::string& serverName) {
    if (socket.state() != QLocalSocket::UnconnectedState) return;
    socket.connectToServer(QFile::decodeName(platform::pipePath(serverName).c_str()));
}

void finishWriting(QLocalSocket& socket) {
    const QDeadlineTimer limit(LastWriteLimitMs);
    while (socket.bytesToWrite() > 0 && socket.waitForBytesWritten(static_cast<int>(limit.remainingTime()))) {
        continue;
    }
}

bool isInstallationProcess(const QLocalSocket& socket) {
    ULONG processId = 0;
    if (!GetNamedPipeClientProcessId(reinterpret_cast<HANDLE>(socket.socketDescriptor()), &processId))
        return false;
    return executableOf(processId).parent_path() == common::util::getModuleDirectory();
}
