// Runs batch files, of which it knows one: the one that removes an installation after its last process has
// ended.
//
//     cmd.exe /c FILE
//
// Anything else is refused, and so is a folder that is no installation or belongs to a build: to see the
// client remove itself, run it from a copy.

#include <chrono>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>
#include <string>
#include <thread>

#include "platform/system/Journal.h"
#include "platform/system/ProcessTable.h"

namespace {

namespace fs = std::filesystem;

std::string cleanupText(const std::string& folder, const std::string& batch) {
    return "@echo off\r\n"
           "ping 127.0.0.1 -n 5\r\n"
           "for /l %%x in (1, 1, 10) do (\r\n"
           "    rd /s /q \"" +
           folder +
           "\"\r\n"
           "    if not exist \"" +
           folder +
           "\" goto delete_file\r\n"
           "    ping 127.0.0.1 -n 5\r\n"
           ")\r\n"
           ":delete_file\r\n"
           "del \"" +
           batch + '"';
}

std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The folder that the file removes; empty when the file is not exactly of the known form.
fs::path folderOf(const fs::path& batch) {
    const auto text = read(batch);
    constexpr std::string_view before = "rd /s /q \"";
    const auto start = text.find(before);
    if (start == std::string::npos) return {};
    const auto folder =
        text.substr(start + before.size(), text.find('"', start + before.size()) - start - before.size());
    return text == cleanupText(folder, batch.string()) ? folder : std::string();
}

bool isInstallation(const fs::path& folder) {
    if (fs::is_symlink(folder) || !fs::is_directory(folder) ||
        fs::exists(folder.parent_path() / "CMakeCache.txt")) {
        return false;
    }
    for (const auto& entry : fs::directory_iterator(folder)) {
        const auto name = entry.path().filename().string();
        if (name.rfind("Veyradesk", 0) == 0 && entry.path().extension() == ".exe") return true;
    }
    return false;
}

bool isAllowed(const fs::path& batch, const fs::path& folder) {
    static const std::regex name("cleanup[0-9]{4}\\.bat");
    return std::regex_match(batch.filename().string(), name) && folder.is_absolute() &&
           folder == folder.lexically_normal() && folder.has_filename() &&
           folder.parent_path() == batch.parent_path() && isInstallation(folder);
}

// Four seconds pass between five answers.
void ping() {
    std::this_thread::sleep_for(std::chrono::seconds(4));
}

// What runs stays, as on Windows: it may be an installer that somebody has yet to allow.
void removeUnused(const fs::path& path, const std::set<fs::path>& running) {
    if (running.count(path)) return;
    std::error_code failure;
    if (fs::is_directory(fs::symlink_status(path, failure))) {
        for (const auto& entry : fs::directory_iterator(path, failure)) removeUnused(entry, running);
    }
    fs::remove(path, failure);
}

// Whether the folder is gone.
bool cleanUp(const fs::path& batch, const fs::path& folder) {
    ping();
    for (int attempt = 0; attempt < 10; ++attempt) {
        std::set<fs::path> running;
        for (const auto& program : platform::runningProcesses()) running.insert(program.executable);
        removeUnused(folder, running);
        if (!fs::exists(folder)) break;
        ping();
    }
    fs::remove(batch);
    return !fs::exists(folder);
}

} // namespace

int main(int count, char** arguments) try {
    if (count != 3 || std::string_view(arguments[1]) != "/c") {
        std::fputs("usage: cmd.exe /c FILE\n", stderr);
        return 1;
    }
    const fs::path batch = arguments[2];
    const auto folder = folderOf(batch);
    if (!isAllowed(batch, folder)) {
        platform::journal("refused to run " + batch.string());
        return 1;
    }
    const bool isGone = cleanUp(batch, folder);
    platform::journal((isGone ? "removed the installation in " : "could not remove the installation in ") +
                      folder.string());
    return isGone ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
