#include "support/Installation.h"

#include <sched.h>
#include <sys/mount.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <thread>

#include "platform/machine/Restart.h"
#include "platform/system/Shutdown.h"
#include "support/Built.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "windows.h"
#include "wtsapi32.h"

namespace fs = std::filesystem;

namespace {

// The ids of the machine's processes that run this program, or of all processes without a name.
std::vector<DWORD> processes(const std::wstring& program = {}) {
    WTS_PROCESS_INFOW* list = nullptr;
    DWORD count = 0;
    std::vector<DWORD> ids;
    if (!WTSEnumerateProcessesW(nullptr, 0, 1, &list, &count)) return ids;
    for (DWORD i = 0; i < count; ++i) {
        const bool isOther = list[i].ProcessId != GetCurrentProcessId();
        if (isOther && (program.empty() || program == list[i].pProcessName)) ids.push_back(list[i].ProcessId);
    }
    WTSFreeMemory(list);
    return ids;
}

void terminate(DWORD id) {
    const HANDLE process = OpenProcess(PROCESS_TERMINATE, FALSE, id);
    if (!process) return;
    TerminateProcess(process, 1);
    CloseHandle(process);
}

} // namespace

Installation::Installation(const std::string& name) : _folder((makeDisk() / name).lexically_normal()) {
    fs::create_directories(_folder);
    // Independent of the user's umask, since the client does not run from a folder where other users can
    // write.
    fs::permissions(_folder, fs::perms::group_write | fs::perms::others_write, fs::perm_options::remove);
    for (const auto& file : fs::directory_iterator(built("bin"))) {
        if (file.is_regular_file()) fs::copy_file(file, _folder / file.path().filename());
    }
    for (const auto* const program :
         {"VeyradeskUi.exe", "VeyradeskUnattendedUi.exe", "VeyradeskCustomerAttendedAppUi.exe"})
        install(built("tests/PlayedWindows"), program);
    std::ofstream(_folder / "params.json") << "{" << session << "}";
}

fs::path Installation::makeDisk() const {
    const auto programs = _machine.folder() / "Program Files", users = _machine.folder() / "users";
    fs::create_directories(programs);
    const char* const size = std::getenv("CLIENT_DISK_MB");
    // The programs and the users share one disk. Only this test and its processes see it, and it ends with
    // them.
    if (size && (!fs::create_directory(users) || unshare(CLONE_NEWNS) != 0 ||
                 mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
                 mount("none", users.c_str(), "tmpfs", 0, ("size=" + std::string(size) + "m").c_str()) != 0 ||
                 !fs::create_directory(users / "programs") ||
                 mount((users / "programs").c_str(), programs.c_str(), nullptr, MS_BIND, nullptr) != 0)) {
        throw std::runtime_error("the client gets no disk of its own");
    }
    return programs;
}

void Installation::writeOwn(const std::string& members) const {
    std::ofstream(_folder / "mandatory.json") << R"({"Salt":"own"})";
    std::ofstream(_folder / "params.json") << R"({"Salt":"own",)" << members << '}';
}

void Installation::install(const fs::path& program, const std::string& name) const {
    fs::remove(_folder / name);
    fs::copy_file(program, _folder / name);
}

Installation::~Installation() {
    const platform::Shutdown shutdown;
    platform::killServices();
    // The client restarts its programs, so end them until none comes back.
    for (int quiet = 0, round = 0; quiet < 3 && round < 200; ++round) {
        bool foundOne = false;
        // Use the names from the build, since the client may have removed its own files.
        for (const auto& file : fs::directory_iterator(built("bin"))) {
            for (const auto id : processes(text::toWide(file.path().filename().string()))) {
                terminate(id);
                foundOne = true;
            }
        }
        quiet = foundOne ? 0 : quiet + 1;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    if (!std::getenv("CLIENT_DISK_MB")) return;
    for (const auto* const place : {"Program Files", "users"})
        umount2((_machine.folder() / place).c_str(), MNT_DETACH);
}

unsigned Installation::start(const std::string& program, const Arguments& arguments) const {
    std::wstring commandLine = text::quoted(text::toWide((_folder / program).string()));
    // The first process passes the argument on to all others.
    if (std::getenv("CLIENT_LINKS_OVER_QUEUES")) commandLine += L" -IpcOverLocalSocket 0";
    for (const auto& argument : arguments) commandLine += L' ' + text::quoted(text::toWide(argument));
    STARTUPINFOW startup{};
    startup.cb = sizeof(startup);
    PROCESS_INFORMATION process{};
    if (!CreateProcessW(nullptr, commandLine.data(), nullptr, nullptr, FALSE, 0, nullptr,
                        text::toWide(_folder.string()).c_str(), &startup, &process)) {
        throw std::runtime_error(program + " could not be started: " + std::to_string(GetLastError()));
    }
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return process.dwProcessId;
}

std::optional<unsigned> Installation::waitForExit(unsigned processId, std::chrono::seconds limit) const {
    const HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION | SYNCHRONIZE, FALSE, processId);
    if (!process) return std::nullopt;
    DWORD code = 0;
    const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(limit).count();
    const bool ended = WaitForSingleObject(process, static_cast<DWORD>(milliseconds)) == WAIT_OBJECT_0 &&
                       GetExitCodeProcess(process, &code);
    CloseHandle(process);
    return ended ? std::optional<unsigned>(code) : std::nullopt;
}

std::vector<unsigned> Installation::running(const std::string& program) const {
    return processes(text::toWide(program));
}

unsigned Installation::waitForProcess(const std::string& program, unsigned otherThan) const {
    std::vector<unsigned> ids;
    const bool found = waitFor([&] {
        ids = running(program);
        return ids.size() == 1 && ids.front() != otherThan;
    });
    if (!found) throw std::runtime_error(std::to_string(ids.size()) + " processes run " + program);
    return ids.front();
}

std::string Installation::log(const std::string& program, const std::string& suffix) const {
    const auto name = fs::path(program).stem().string() + (suffix.empty() ? "" : "." + suffix) + ".log";
    std::ifstream file(_folder / "appdata" / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

bool Installation::waitForLog(const std::string& program, const std::string& text,
                              const std::string& suffix) const {
    return waitFor([&] { return log(program, suffix).find(text) != std::string::npos; });
}

std::string Installation::play(const std::string& command) const {
    std::string output;
    FILE* const pipe = popen((built("tools/machine") + ' ' + command + " 2>&1").c_str(), "r");
    if (!pipe) throw std::runtime_error("the machine command could not be started");
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    pclose(pipe);
    return output;
}

bool Installation::waitFor(const std::function<bool()>& condition, std::chrono::seconds limit) {
    using namespace std::chrono_literals;
    const auto start = std::chrono::steady_clock::now();
    while (!condition()) {
        const auto waited = std::chrono::steady_clock::now() - start;
        if (waited > limit) return false;
        // Wait in between, since many conditions start a program, which takes processor time from the client.
        std::this_thread::sleep_for(std::clamp<std::chrono::nanoseconds>(waited / 20, 10ms, 100ms));
    }
    return true;
}
