/*
 * Starts, finds, opens and ends real Linux processes through the Windows calls and compares what
 * these report with what the programs did. Most programs here are shells or sleeps, held by a
 * class that terminates them when it goes out of scope, while strangers to the machine come from a
 * plain fork. Which machine a process belongs to depends on its environment, so some tests change
 * MACHINE_DIR or XDG_STATE_HOME between calls. Two hidden test cases are run as programs of their
 * own, when other tests start a copy of this executable with their tag.
 */
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include <catch2/catch.hpp>

#include "psapi.h"
#include "support/Contents.h"
#include "support/TestMachine.h"
#include "text/Text.h"
#include "windows.h"
#include "wtsapi32.h"

namespace {

// A program that ends with the test.
class Program {
public:
    // Takes the command line by value, because CreateProcessW wants a buffer that it may write to.
    // If the start fails, REQUIRE throws and the destructor does not run, so no empty handle is
    // used.
    explicit Program(std::wstring commandLine, HANDLE token = nullptr) {
        const BOOL started = token
                                 ? CreateProcessAsUserW(token, nullptr, commandLine.data(), nullptr, nullptr,
                                                        FALSE, 0, nullptr, nullptr, &_startup, &_information)
                                 : CreateProcessW(nullptr, commandLine.data(), nullptr, nullptr, FALSE, 0,
                                                  nullptr, nullptr, &_startup, &_information);
        REQUIRE(started);
    }
    ~Program() {
        // The result is ignored, as many programs have ended by now. Children of the program are
        // not covered by this call.
        TerminateProcess(handle(), 1);
        CloseHandle(_information.hProcess);
        CloseHandle(_information.hThread);
    }

    HANDLE handle() const { return _information.hProcess; }
    DWORD id() const { return _information.dwProcessId; }

private:
    STARTUPINFOW _startup{};
    PROCESS_INFORMATION _information{};
};

DWORD exitCodeOf(HANDLE process) {
    DWORD code = 0;
    CHECK(GetExitCodeProcess(process, &code));
    return code;
}

// Waits first, since the exit code of a running process is just STILL_ACTIVE. The limit of 20
// seconds turns a hanging program into a failed test.
DWORD endOf(HANDLE process) {
    REQUIRE(WaitForSingleObject(process, 20000) == WAIT_OBJECT_0);
    return exitCodeOf(process);
}

// Takes a new list of processes at each call, so callers can repeat it until a program appears.
// The name must match as a whole and in letter case.
std::vector<DWORD> idsOf(std::wstring_view name) {
    WTS_PROCESS_INFOW* list = nullptr;
    DWORD count = 0;
    REQUIRE(WTSEnumerateProcessesW(WTS_CURRENT_SERVER_HANDLE, 0, 1, &list, &count));
    std::vector<DWORD> ids;
    for (DWORD i = 0; i < count; ++i) {
        if (name == list[i].pProcessName) ids.push_back(list[i].ProcessId);
    }
    WTSFreeMemory(list);
    return ids;
}

} // namespace

TEST_CASE("A started program sees exactly its arguments") {
    const TestMachine machine;
    const auto output = machine.folder() / "arguments";
    const std::wstring arguments = LR"( "" "a b" "say \"hi\"" C:\end\ "back slash\\" ümlaut)";
    // The shell takes the first argument after the script as $0, the output file, and the rest as
    // "$@". As printf repeats its format for each argument, the file gets one pair of brackets for
    // each.
    const Program program(LR"(/bin/sh -c "printf '[%s]' \"$@\" > \"$0\"" )" + text::toWide(output.string()) +
                          arguments);
    CHECK(endOf(program.handle()) == 0);
    CHECK(contentsOf(output) == R"([][a b][say "hi"][C:\end\][back slash\][ümlaut])");
}

TEST_CASE("A process tells how it ended") {
    const TestMachine machine;

    const Program exits(L"/bin/sh -c \"exit 7\"");
    CHECK(endOf(exits.handle()) == 7);

    // The shell replaces $$ with its own id, so it is the started program itself that dies of the
    // signal.
    const Program crashes(L"/bin/sh -c \"kill -SEGV $$\"");
    CHECK(endOf(crashes.handle()) == EXCEPTION_ACCESS_VIOLATION);

    const Program killed(L"/bin/sleep 100");
    CHECK(WaitForSingleObject(killed.handle(), 0) == WAIT_TIMEOUT);
    CHECK(exitCodeOf(killed.handle()) == STILL_ACTIVE);
    CHECK(TerminateProcess(killed.handle(), 1223));
    // Linux keeps only the low 8 bits of an exit status, which would make 199 of 1223.
    CHECK(endOf(killed.handle()) == 1223);
}

TEST_CASE("Every process can read an exit code, also after the end") {
    const TestMachine machine;
    const auto idFile = machine.folder() / "id";
    // The parent of the process is the shell, not this test.
    const Program parent(L"/bin/sh -c \"sleep 100 & echo $! > " + text::toWide(idFile.string()) +
                         L"; wait\"");
    while (contentsOf(idFile).find('\n') == std::string::npos) Sleep(5);
    // The newline comes last, so the number before it is complete.
    const auto id = static_cast<DWORD>(std::stoul(contentsOf(idFile)));

    const HANDLE process = OpenProcess(PROCESS_ALL_ACCESS, FALSE, id);
    REQUIRE(process);
    CHECK(exitCodeOf(process) == STILL_ACTIVE);
    CHECK(TerminateProcess(process, 42));
    CHECK(endOf(process) == 42);
    CloseHandle(process);
    // The shell ends only after its wait has collected the sleep. From here on Linux no longer
    // knows the process, but its exit code must still be there.
    endOf(parent.handle());

    const HANDLE ended = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
    REQUIRE(ended);
    CHECK(exitCodeOf(ended) == 42);
    CHECK_FALSE(TerminateProcess(ended, 1));
    CloseHandle(ended);
    // An ended process can be opened to query it, but not to terminate it.
    CHECK_FALSE(OpenProcess(PROCESS_TERMINATE, FALSE, id));
}

// The dot in the tag hides this case from a normal run. It is the program that the next test
// starts.
TEST_CASE("Ends with a code that the host would cut", "[.cut]") {
    std::exit(1223);
}

TEST_CASE("A program of the client tells its whole exit code, even when its parent has gone") {
    const TestMachine machine;
    const auto idFile = machine.folder() / "id";
    const auto self = std::filesystem::read_symlink("/proc/self/exe");
    // The shell does not wait for its background program, so it exits and leaves it without its
    // parent. The quotes around the tag keep the shell from reading the brackets as a file
    // pattern.
    const Program parent(L"/bin/sh -c \"'" + self.wstring() + L"' '[.cut]' > /dev/null & echo $! > " +
                         idFile.wstring() + L'"');
    // Once the shell has ended, the file with the id is complete, so no loop is needed here.
    CHECK(endOf(parent.handle()) == 0);
    const auto id = static_cast<DWORD>(std::stoul(contentsOf(idFile)));
    const HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
    REQUIRE(process);
    CHECK(endOf(process) == 1223);
    CloseHandle(process);
}

TEST_CASE("Only processes of this machine can be opened") {
    const TestMachine machine;
    // This process does not belong to the simulated machine.
    const pid_t stranger = fork();
    if (stranger == 0) {
        unsetenv("MACHINE_DIR");
        execl("/bin/sleep", "sleep", "100", nullptr);
        // Reached only if execl fails. Without it, the child would go on with the test.
        _exit(1);
    }
    const pid_t neighbour = fork();
    if (neighbour == 0) {
        setenv("MACHINE_DIR", "/nonexistent/other", 1);
        execl("/bin/sleep", "sleep", "100", nullptr);
        _exit(1);
    }
    const Program own(L"/bin/sleep 100");

    // As a signed pid_t, the large numbers are negative: 0xFFFFFFFF is -1, which kill takes for
    // every process, and 0xFFFFFFFE is -2, a process group. They must be refused before they get
    // that far.
    for (const DWORD id : {0U, 1U, 0xFFFFFFFFU, 0xFFFFFFFEU, 0x80000000U, static_cast<DWORD>(stranger),
                           static_cast<DWORD>(neighbour), static_cast<DWORD>(getppid())}) {
        INFO(id);
        CHECK_FALSE(OpenProcess(PROCESS_TERMINATE, FALSE, id));
        CHECK(GetLastError() == ERROR_INVALID_PARAMETER);
    }
    // Three programs named sleep are running now, but just one of them is in this machine.
    CHECK(idsOf(L"sleep") == std::vector{own.id()});

    for (const pid_t process : {stranger, neighbour}) {
        // A result of 0 means that the child is still running, so the attempts above did not end
        // it.
        CHECK(waitpid(process, nullptr, WNOHANG) == 0);
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
}

TEST_CASE("A machine is one folder, by whatever path, and two state folders are two machines") {
    const TestMachine machine;
    const auto file = machine.folder() / "client.exe";
    // The copy has a name of its own, so that other sleeps cannot be counted.
    std::filesystem::copy_file("/bin/sleep", file);
    const auto folder = machine.folder() / "folder";
    std::filesystem::create_directory(folder);
    std::filesystem::create_directory_symlink(folder, machine.folder() / "link");
    {
        setenv("MACHINE_DIR", (machine.folder() / "link").c_str(), 1);
        const Program program(file.wstring() + L" 100");
        // Appending an empty part adds a slash at the end. The program was started with the path
        // of the link, and both spellings must lead to the same machine.
        setenv("MACHINE_DIR", (folder / "").c_str(), 1);
        CHECK(idsOf(L"client.exe") == std::vector{program.id()});
    }
    // Without MACHINE_DIR, the state folder decides which machine this is.
    unsetenv("MACHINE_DIR");
    setenv("XDG_STATE_HOME", (machine.folder() / "one").c_str(), 1);
    const Program program(file.wstring() + L" 100");
    CHECK(idsOf(L"client.exe") == std::vector{program.id()});
    setenv("XDG_STATE_HOME", (machine.folder() / "other").c_str(), 1);
    // The program is still running, but this process now looks from another machine.
    CHECK(idsOf(L"client.exe").empty());
    CHECK_FALSE(OpenProcess(PROCESS_TERMINATE, FALSE, program.id()));
    unsetenv("XDG_STATE_HOME");
}

TEST_CASE("Another user's process never belongs to this machine") {
    // Only root can change to another user.
    if (geteuid() != 0) return;
    const TestMachine machine;
    // The pipe is closed when the process has started the other program.
    const auto start = [](uid_t user) {
        int ends[2];
        // O_CLOEXEC closes the child's write end when execl succeeds, and _exit closes it
        // otherwise. In both cases the read below returns 0.
        REQUIRE(pipe2(ends, O_CLOEXEC) == 0);
        const pid_t process = fork();
        if (process == 0) {
            // Both processes carry the same token text, so the user is the only difference between
            // them.
            setenv("MACHINE_TOKEN", "1 elevated S-1-5-18", 1);
            if (setuid(user) == 0) execl("/usr/bin/sleep", "explorer.exe", "60", nullptr);
            _exit(1);
        }
        // While the parent kept its own write end open, the read would never see the end of the
        // pipe.
        close(ends[1]);
        char none = 0;
        CHECK(read(ends[0], &none, 1) == 0);
        close(ends[0]);
        return process;
    };
    for (const uid_t user : {0, 65534}) {
        const pid_t process = start(user);
        const HANDLE found = OpenProcess(PROCESS_QUERY_INFORMATION, FALSE, static_cast<DWORD>(process));
        // The test runs as user 0 here, so it finds that process and not the one of user 65534.
        CHECK((found != nullptr) == (user == 0));
        CloseHandle(found);
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
}

TEST_CASE("Another user's process is no reason to wait") {
    const TestMachine machine;
    const pid_t stranger = fork();
    if (stranger == 0) {
        // Without the rights for this, the process keeps its user. This is quick, too.
        [[maybe_unused]] const int result = setuid(65534);
        const auto start = std::chrono::steady_clock::now();
        const HANDLE process = OpenProcess(PROCESS_TERMINATE, FALSE, static_cast<DWORD>(getppid()));
        // The child reports through its exit code: 0 if the parent could not be opened and the
        // answer took at most half a second, otherwise 1.
        _exit(process || std::chrono::steady_clock::now() - start > std::chrono::milliseconds(500));
    }
    int status = -1;
    waitpid(stranger, &status, 0);
    CHECK(status == 0);
}

TEST_CASE("Replaces its own file and keeps its name", "[.replace]") {
    const auto self = std::filesystem::read_symlink("/proc/self/exe");
    std::filesystem::copy_file(self, self.string() + ".new");
    // Linux does not let a running program's file be written, but a rename can put another file in
    // its place. After that, /proc/self/exe names the old file with " (deleted)" at the end, which
    // must not show in the path.
    std::filesystem::rename(self.string() + ".new", self);
    wchar_t path[4096];
    // The returned length does not count the closing null.
    CHECK(GetModuleFileNameW(nullptr, path, 4096) == self.wstring().size());
    CHECK(path == self.wstring());
}

TEST_CASE("A program keeps its name when an update replaces its file") {
    const TestMachine machine;
    // The started case replaces the file it runs from, so it gets a copy and the real test program
    // stays untouched.
    const auto copy = machine.folder() / "client.exe";
    std::filesystem::copy_file(std::filesystem::read_symlink("/proc/self/exe"), copy);
    const Program program(copy.wstring() + L" [.replace]");
    CHECK(endOf(program.handle()) == 0);
}

TEST_CASE("A process is found by the whole name of its file, until it has ended") {
    const TestMachine machine;
    // The name has 30 characters, but the short process name that Linux keeps ends after 15.
    const auto file = machine.folder() / "a program with a long name.exe";
    std::filesystem::copy_file("/bin/sleep", file);
    {
        const Program program(L'"' + text::toWide(file.string()) + L"\" 100");
        CHECK(idsOf(file.filename().wstring()) == std::vector{program.id()});
        wchar_t path[4096];
        CHECK(GetModuleFileNameExW(program.handle(), nullptr, path, 4096) == file.wstring().size());
        CHECK(path == file.wstring());
        // The process counts as ended, even before its parent has called waitpid.
        TerminateProcess(program.handle(), 0);
        endOf(program.handle());
        CHECK(idsOf(file.filename().wstring()).empty());
    }
}

TEST_CASE("A program that cannot be started says why") {
    const TestMachine machine;
    const auto text = machine.folder() / "text", program = machine.folder() / "text.exe";
    // Files written this way have no execute permission. Both have the same content, so the
    // different errors below come from the ending .exe alone.
    std::ofstream(text) << "no program";
    std::ofstream(program) << "no program";
    const auto start = [](std::wstring commandLine, const wchar_t* folder) {
        STARTUPINFOW startup{};
        PROCESS_INFORMATION information{};
        REQUIRE_FALSE(CreateProcessW(nullptr, commandLine.data(), nullptr, nullptr, FALSE, 0, nullptr, folder,
                                     &startup, &information));
        return GetLastError();
    };
    CHECK(start(L"/nowhere/missing.exe", nullptr) == ERROR_FILE_NOT_FOUND);
    CHECK(start(text.wstring(), nullptr) == ERROR_ACCESS_DENIED);
    CHECK(start(program.wstring(), nullptr) == ERROR_BAD_EXE_FORMAT);
    // The program exists, so the error is about the folder to start in.
    CHECK(start(L"/bin/true", L"/nowhere") == ERROR_DIRECTORY);
}

TEST_CASE("A program that has just been written starts, whatever else is starting") {
    const TestMachine machine;
    std::atomic<bool> isOver = false;
    std::vector<std::thread> others;
    for (int i = 0; i < 4; ++i) {
        // Linux refuses to run a file that is open for writing. A process forked by one of these
        // threads during copy_file can inherit the open file and hold it for a moment after the
        // copy is done.
        others.emplace_back([&] {
            while (!isOver) {
                pid_t id = 0;
                const char* const arguments[] = {"true", nullptr};
                if (posix_spawn(&id, "/bin/true", nullptr, nullptr, const_cast<char**>(arguments), environ) ==
                    0)
                    waitpid(id, nullptr, 0);
            }
        });
    }
    int started = 0;
    constexpr int programs = 100;
    for (int i = 0; i < programs; ++i) {
        const auto path = machine.folder() / ("new" + std::to_string(i));
        std::filesystem::copy_file("/bin/true", path);
        auto line = path.wstring();
        STARTUPINFOW startup{};
        PROCESS_INFORMATION process{};
        // Failed starts are only counted. A REQUIRE here would throw while the threads are
        // running, and destroying a thread that has not been joined ends the whole test program.
        if (!CreateProcessW(nullptr, line.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup,
                            &process))
            continue;
        ++started;
        CloseHandle(process.hProcess);
        CloseHandle(process.hThread);
    }
    isOver = true;
    for (auto& other : others) other.join();
    CHECK(started == programs);
}

TEST_CASE("A program runs with the token's session, and hands it on") {
    const TestMachine machine;
    const auto winlogon = idsOf(L"winlogon.exe");
    REQUIRE(winlogon.size() == 1);
    const HANDLE process = OpenProcess(PROCESS_ALL_ACCESS, FALSE, winlogon.front());
    HANDLE token = nullptr;
    REQUIRE(OpenProcessToken(process, TOKEN_ALL_ACCESS, &token));
    // Even a handle with all rights does not let this process be ended.
    CHECK_FALSE(TerminateProcess(process, 0));

    // The shell gets the token directly, and its sleep can only inherit it. Both must show the
    // same session below.
    const Program program(L"/bin/sh -c \"sleep 100 & wait\"", token);
    while (idsOf(L"sleep").empty()) Sleep(5);
    for (const DWORD id : {program.id(), idsOf(L"sleep").front()}) {
        DWORD session = 0;
        CHECK(ProcessIdToSessionId(id, &session));
        CHECK(session == WTSGetActiveConsoleSessionId());
    }
    HANDLE own = nullptr;
    REQUIRE(OpenProcessToken(program.handle(), TOKEN_ALL_ACCESS, &own));
    TOKEN_ELEVATION elevation{};
    DWORD size = 0;
    CHECK(GetTokenInformation(own, TokenElevation, &elevation, sizeof(elevation), &size));
    CHECK(elevation.TokenIsElevated);
    const HANDLE sleep = OpenProcess(PROCESS_ALL_ACCESS, FALSE, idsOf(L"sleep").front());
    // The sleep is a child of the shell, so the destructor of the program would not end it.
    TerminateProcess(sleep, 0);
    for (const HANDLE handle : {process, token, sleep, own}) CloseHandle(handle);
}
