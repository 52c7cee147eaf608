/*
 * Starts programs on behalf of the Windows shell functions. ShellExecuteW fills the structure for
 * ShellExecuteExW, which lets execute sort out the request: a web address is only noted in the
 * journal, an .exe is launched, and anything else has no association. Errors travel back as the
 * last error, which ShellExecuteW translates into its old style of return value.
 */
#include <algorithm>
#include <cwchar>
#include <filesystem>
#include <string>

#include "platform/state/Database.h"
#include "platform/system/CommandLine.h"
#include "platform/system/Consent.h"
#include "platform/system/Errors.h"
#include "platform/system/Journal.h"
#include "platform/system/Launch.h"
#include "shellapi.h"
#include "text/Text.h"
#include "winbase.h"

namespace {

using namespace platform;

DWORD execute(const SHELLEXECUTEINFOW& info, std::shared_ptr<HostProcess>& process) {
    // The name may be in quotes.
    std::wstring file = info.lpFile ? info.lpFile : L"";
    file.erase(std::remove(file.begin(), file.end(), L'"'), file.end());
    Launch what{{file}, processIdentity()};
    if (info.lpParameters) {
        // The word "program" takes the place of the program name at the start of a command line
        // and is skipped afterwards. The parameters /a "b c" thus add two arguments, /a and b c,
        // after the file.
        const auto arguments = splitCommandLine(L"program " + std::wstring(info.lpParameters));
        what.arguments.insert(what.arguments.end(), arguments.begin() + 1, arguments.end());
    }
    if (info.lpDirectory) what.folder = text::toUtf8(info.lpDirectory);

    if (file.rfind(L"http://", 0) == 0 || file.rfind(L"https://", 0) == 0) {
        // Don't open the browser of the developer who runs the simulated machine.
        journal("Opened in the browser: " + text::toUtf8(file));
        return ERROR_SUCCESS;
    }

    const auto path = std::filesystem::path(text::toUtf8(file));
    if (path.extension() != ".exe") return ERROR_NO_ASSOCIATION;

    if (info.lpVerb && std::wcscmp(info.lpVerb, L"runas") == 0) {
        // This must come before the launch, which uses the identity in the same structure. After a
        // refusal, nothing is started.
        if (const auto refusal = elevate(what.identity, path.filename()); refusal != ERROR_SUCCESS)
            return refusal;
    }
    return launch(what, process);
}

} // namespace

BOOL ShellExecuteExW(SHELLEXECUTEINFOW* info) {
    // Clear the handle first, so that a caller finds null after a failure or without
    // SEE_MASK_NOCLOSEPROCESS.
    info->hProcess = nullptr;
    std::shared_ptr<HostProcess> process;
    if (!succeeded(database::errorCodeOf([&] { return execute(*info, process); }))) return FALSE;
    if (info->fMask & SEE_MASK_NOCLOSEPROCESS) info->hProcess = openHandle(std::move(process));
    return TRUE;
}

HINSTANCE ShellExecuteW(HWND window, LPCWSTR verb, LPCWSTR file, LPCWSTR parameters, LPCWSTR directory,
                        int show) {
    // Callers of this function treat values above 32 as success, so 42 means started and 31 is an
    // error.
    constexpr ULONG_PTR started = 42, noAssociation = 31;
    // The mask is 0, so no process handle is opened that this function would have to close.
    SHELLEXECUTEINFOW info{sizeof(info), 0, window, verb, file, parameters, directory, show, nullptr};
    if (ShellExecuteExW(&info)) return reinterpret_cast<HINSTANCE>(started);
    const auto error = GetLastError();
    if (error == ERROR_FILE_NOT_FOUND) return reinterpret_cast<HINSTANCE>(ULONG_PTR{ERROR_FILE_NOT_FOUND});
    // Errors other than a missing file or association are all reported as denied access.
    return reinterpret_cast<HINSTANCE>(error == ERROR_NO_ASSOCIATION ? noAssociation : ERROR_ACCESS_DENIED);
}
