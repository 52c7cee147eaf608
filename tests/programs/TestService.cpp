// A service as small as it can be, which notes what happens to it:
//
//     TestService LOG [deaf|slow]
//
// A deaf one ignores that it should stop, and a slow one takes some seconds to start. The custom control 200
// makes it crash, and 202 end with an error.

#include <cstdlib>
#include <fstream>
#include <future>
#include <sstream>
#include <string>

#include "text/Text.h"
#include "windows.h"
#include "wtsapi32.h"

namespace {

std::string logFile;
bool isDeaf = false;
SERVICE_STATUS_HANDLE handle = nullptr;
DWORD exitCode = NO_ERROR;
std::promise<void> stop;

template <typename... Part>
void note(const Part&... parts) {
    std::ostringstream line;
    ((line << parts), ...) << '\n';
    std::ofstream(logFile, std::ios::app) << line.str() << std::flush;
}

void report(DWORD state) {
    const SERVICE_STATUS status{SERVICE_WIN32_OWN_PROCESS, state, 0x18F, exitCode, 0, 0, 0};
    SetServiceStatus(handle, &status);
}

DWORD onControl(DWORD control, DWORD event, void* data, void*) {
    const auto session = static_cast<const WTSSESSION_NOTIFICATION*>(data);
    if (session) {
        note("session ", session->dwSessionId, " event ", event);
    } else {
        note("control ", control);
    }
    if (control == 200) std::abort();
    if (control == 202) exitCode = ERROR_INVALID_DATA;
    const bool isEnd = control == 202 || control == SERVICE_CONTROL_STOP ||
                       control == SERVICE_CONTROL_SHUTDOWN || control == SERVICE_CONTROL_PRESHUTDOWN;
    if (isEnd && !isDeaf) {
        report(SERVICE_STOP_PENDING);
        stop.set_value();
    }
    return control == 201 ? ERROR_INVALID_DATA : NO_ERROR;
}

void serviceMain(DWORD count, LPWSTR* arguments) {
    std::string text;
    for (DWORD i = 0; i < count; ++i) text += " [" + text::toUtf8(arguments[i]) + "]";
    note("main", text);
    handle = RegisterServiceCtrlHandlerExW(L"", onControl, nullptr);
    report(SERVICE_RUNNING);
    stop.get_future().wait();
    note("stopped");
    report(SERVICE_STOPPED);
}

} // namespace

int main(int count, char** arguments) {
    logFile = count > 1 ? arguments[1] : "";
    const std::string manner = count > 2 ? arguments[2] : "";
    isDeaf = manner == "deaf";
    if (manner == "slow") Sleep(3000);
    const SERVICE_TABLE_ENTRYW table[] = {{const_cast<LPWSTR>(L""), serviceMain}, {nullptr, nullptr}};
    if (StartServiceCtrlDispatcherW(table)) return 0;
    const auto error = GetLastError();
    note("refused ", error);
    return static_cast<int>(error & 0xFF);
}
