#include "platform/system/Launch.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <thread>

#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "platform/system/CommandLine.h"
#include "platform/system/Errors.h"
#include "platform/system/Logon.h"
#include "platform/system/ProcessTable.h"
#include "platform/system/Shutdown.h"
#include "platform/system/SystemPrograms.h"
#include "processthreadsapi.h"
#include "text/Text.h"
#include "userenv.h"
#include "winbase.h"
#include "winerror.h"

namespace platform {
namespace {

bool isFile(const std::filesystem::path& path) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(path, ignored);
}

std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> list;
    for (auto& text : texts) list.push_back(text.data());
    list.push_back(nullptr);
    return list;
}

// An empty value removes the variable.
void setVariable(EnvironmentList& environment, std::string_view name, const std::string& value) {
    const auto start = std::string(name) + '=';
    environment.erase(std::remove_if(environment.begin(), environment.end(),
                                     [&](const auto& entry) { return entry.rfind(start, 0) == 0; }),
                      environment.end());
    if (!value.empty()) environment.push_back(start + value);
}

// Programs use the machine's screen, never the screen of the process that starts them: other people might see
// it and type there.
void setScreen(EnvironmentList& environment) {
    setVariable(environment, "DISPLAY", setting("display"));
    setVariable(environment, "XAUTHORITY", setting("display-authority"));
    setVariable(environment, "WAYLAND_DISPLAY", {});
}

struct Attributes {
    Attributes() {
        posix_spawnattr_init(&value);
        // The program must not end with the terminal of the first program, and must start with default signal
        // handling.
        posix_spawnattr_setflags(&value, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
        sigset_t signals;
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&value, &signals);
        sigfillset(&signals);
        posix_spawnattr_setsigdefault(&value, &signals);
    }
    ~Attributes() { posix_spawnattr_destroy(&value); }

    posix_spawnattr_t value;
};

struct Actions {
    explicit Actions(const Launch& what) {
        posix_spawn_file_actions_init(&value);
        if (!what.folder.empty()) posix_spawn_file_actions_addchdir_np(&value, what.folder.c_str());
        for (int stream = STDIN_FILENO; what.isDetached && stream <= STDERR_FILENO; ++stream) {
            posix_spawn_file_actions_addopen(&value, stream, "/dev/null", O_RDWR, 0);
        }
        if (what.isWindowless)
            posix_spawn_file_actions_addopen(&value, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
        if (what.input >= 0) posix_spawn_file_actions_adddup2(&value, what.input, STDIN_FILENO);
        for (int stream = STDOUT_FILENO; what.output >= 0 && stream <= STDERR_FILENO; ++stream) {
            posix_spawn_file_actions_adddup2(&value, what.output, stream);
        }
        posix_spawn_file_actions_addclosefrom_np(&value, STDERR_FILENO + 1);
    }
    ~Actions() { posix_spawn_file_actions_destroy(&value); }

    posix_spawn_file_actions_t value;
};

// Stores how the child ends. Each child has a thread that waits for it.
void noteEnd(const ProcessKey& child) {
    const ExitCodes codes;
    codes.expect(child);
    std::thread([child, codes] {
        const auto waitForEnd = [&](int options) {
            siginfo_t end{};
            int result;
            do {
                result = waitid(P_PID, child.id, &end, WEXITED | options);
            } while (result != 0 && errno == EINTR);
            return result == 0 ? std::optional(end) : std::nullopt;
        };
        // Store the end before the host forgets the process, so that other processes always find one of the
        // two.
        if (const auto end = waitForEnd(WNOWAIT)) {
            codes.observe(child, end->si_code == CLD_EXITED ? W_EXITCODE(end->si_status, 0)
                                                            : W_EXITCODE(0, end->si_status));
        }
        waitForEnd(0);
    }).detach();
}

EnvironmentList toList(const void* block) {
    EnvironmentList environment;
    for (auto entry = static_cast<const wchar_t*>(block); *entry; entry += std::wcslen(entry) + 1) {
        environment.push_back(text::toUtf8(entry));
    }
    return environment;
}

DWORD createProcess(const Identity& identity, LPCWSTR application, LPCWSTR commandLine, DWORD flags,
                    const void* environment, LPCWSTR folder, PROCESS_INFORMATION* information) {
    Launch what{commandLine ? splitCommandLine(commandLine) : std::vector<std::wstring>{application},
                identity};
    if (application) what.program = text::toUtf8(application);
    if (folder) what.folder = text::toUtf8(folder);
    what.isWindowless = flags & CREATE_NO_WINDOW;
    if (environment) what.environment = toList(environment);

    std::shared_ptr<HostProcess> process;
    if (const auto error = launch(what, process); error != ERROR_SUCCESS) return error;
    const auto id = process->id();
    *information = {openHandle(process), openHandle(process), id, id};
    return ERROR_SUCCESS;
}

} // namespace

std::filesystem::path findProgram(const std::filesystem::path& name) {
    const auto own = systemPrograms() / name.filename();
    if (name.parent_path() == machineFolder() / "System32" && isFile(own)) return own;
    if (name.has_parent_path()) return name;
    std::error_code ignored;
    std::vector<std::filesystem::path> folders{ownExecutable().parent_path(),
                                               std::filesystem::current_path(ignored), systemPrograms()};
    const char* path = std::getenv("PATH");
    for (std::string_view rest = path ? path : ""; !rest.empty();) {
        const auto end = std::min(rest.find(':'), rest.size());
        if (end > 0) folders.emplace_back(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    for (const auto& folder : folders) {
        if (isFile(folder / name)) return folder / name;
    }
    return name;
}

EnvironmentList Launch::currentEnvironment() {
    EnvironmentList environment;
    for (char** entry = environ; entry && *entry; ++entry) environment.emplace_back(*entry);
    return environment;
}

EnvironmentList environmentOf(const Identity& identity) {
    const HANDLE token = openToken(identity);
    void* block = nullptr;
    const bool isKnown = CreateEnvironmentBlock(&block, token, FALSE);
    closeHandle(token);
    if (!isKnown) return Launch::currentEnvironment();
    auto environment = toList(block);
    DestroyEnvironmentBlock(block);
    return environment;
}

DWORD launch(const Launch& what, std::shared_ptr<HostProcess>& process) {
    const auto program = findProgram(
        what.program.empty() ? std::filesystem::path(text::toUtf8(what.arguments.front())) : what.program);
    if (!isFile(program)) return ERROR_FILE_NOT_FOUND;
    if (!isOpen(what.identity.session)) return ERROR_SHUTDOWN_IN_PROGRESS;
    std::error_code ignored;
    if (!what.folder.empty() && !std::filesystem::is_directory(what.folder, ignored)) return ERROR_DIRECTORY;

    // On Windows, programs need no permission to run, for example after a download.
    using std::filesystem::perms;
    if (program.extension() == ".exe" && access(program.c_str(), X_OK) != 0)
        std::filesystem::permissions(program, perms::owner_exec, std::filesystem::perm_options::add, ignored);

    std::vector<std::string> arguments;
    for (const auto& argument : what.arguments) arguments.push_back(text::toUtf8(argument));
    auto environment = what.environment;
    setVariable(environment, "MACHINE_DIR", machineFolder().string());
    setVariable(environment, identityVariable, toText(what.identity));
    setScreen(environment);

    const Attributes attributes;
    const Actions actions(what);
    pid_t id = 0;
    const auto spawn = [&] {
        return posix_spawn(&id, std::filesystem::absolute(program).c_str(), &actions.value, &attributes.value,
                           pointers(arguments).data(), pointers(environment).data());
    };
    int error = spawn();
    // A program that was just written can still be open in a child process that another thread is starting.
    // Try again.
    for (int tries = 0; error == ETXTBSY && tries < 200; ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        error = spawn();
    }
    if (error == ENOEXEC) return ERROR_BAD_EXE_FORMAT;
    if (error != 0) return errorFromErrno(error);

    process = HostProcess::ofChild(static_cast<DWORD>(id), what.identity, program);
    noteEnd(process->key());
    // Wait until other processes can see the new program, too.
    findProcess(process->id());
    return ERROR_SUCCESS;
}

} // namespace platform

BOOL CreateProcessW(LPCWSTR application, LPWSTR commandLine, SECURITY_ATTRIBUTES*, SECURITY_ATTRIBUTES*, BOOL,
                    DWORD flags, void* environment, LPCWSTR currentDirectory, STARTUPINFOW*,
                    PROCESS_INFORMATION* information) {
    return platform::succeeded(platform::database::errorCodeOf([&] {
        return platform::createProcess(platform::processIdentity(), application, commandLine, flags,
                                       environment, currentDirectory, information);
    }));
}

BOOL CreateProcessAsUserW(HANDLE handle, LPCWSTR application, LPWSTR commandLine, SECURITY_ATTRIBUTES*,
                          SECURITY_ATTRIBUTES*, BOOL, DWORD flags, void* environment,
                          LPCWSTR currentDirectory, STARTUPINFOW*, PROCESS_INFORMATION* information) {
    const auto token = platform::objectOf<platform::Token>(handle);
    if (!token) return platform::succeeded(ERROR_INVALID_HANDLE);
    return platform::succeeded(platform::database::errorCodeOf([&] {
        // The sessions are being closed. A watchdog must not start programs again.
        if (platform::Shutdown::isUnderWay()) return ERROR_SHUTDOWN_IN_PROGRESS;
        return platform::createProcess(token->identity, application, commandLine, flags, environment,
                                       currentDirectory, information);
    }));
}

BOOL CreateProcessWithLogonW(LPCWSTR user, LPCWSTR domain, LPCWSTR password, DWORD, LPCWSTR application,
                             LPWSTR commandLine, DWORD flags, void* environment, LPCWSTR currentDirectory,
                             STARTUPINFOW*, PROCESS_INFORMATION* information) {
    return platform::succeeded(platform::database::errorCodeOf([&] {
        platform::Identity identity;
        const auto error =
            platform::logOn(domain ? domain : L"", user, password ? password : L"", false, identity);
        if (error != ERROR_SUCCESS) return error;
        // Programs of another user get the environment of that user.
        void* block = nullptr;
        const HANDLE token = platform::openToken(identity);
        if (!environment) CreateEnvironmentBlock(&block, token, FALSE);
        CloseHandle(token);
        const auto result =
            platform::createProcess(identity, application, commandLine, flags,
                                    environment ? environment : block, currentDirectory, information);
        if (block) DestroyEnvironmentBlock(block);
        return result;
    }));
}
