// Waits for the program that started it to crash, writes down how it came to that, and tells the monitoring
// server. Ends with that program.
//
//     VeyradeskCrashHandler.exe --database=FOLDER [--annotation=NAME=VALUE | --attachment=NAME=FILE |
//     --mask=WORD]...
//
// The program talks to it over its standard input, a socket: first the server's address, then a crash if
// there is one. Each is answered with one byte.

#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <map>

#include "Attachments.h"
#include "Report.h"
#include "ReportStore.h"
#include "Stacks.h"
#include "Uploads.h"
#include "platform/crash/CrashSignals.h"

namespace {

namespace fs = std::filesystem;
using platform::CrashNotice;

struct Options {
    fs::path database;
    std::map<std::string, std::string> annotations;
    std::map<std::string, std::string> attachments;
    std::vector<std::string> secretWords;
};

std::pair<std::string, std::string> split(const std::string& text) {
    const auto middle = std::min(text.find('='), text.size());
    return {text.substr(0, middle), middle < text.size() ? text.substr(middle + 1) : ""};
}

Options read(int count, char** arguments) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const auto [name, value] = split(arguments[i]);
        if (name == "--database") options.database = value;
        if (name == "--annotation") options.annotations.insert(split(value));
        if (name == "--attachment") options.attachments.insert(split(value));
        if (name == "--mask") options.secretWords.push_back(value);
    }
    return options;
}

std::string now(const char* format) {
    const auto time = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&time, &utc);
    char text[64];
    return {text, std::strftime(text, sizeof(text), format, &utc)};
}

std::string describe(pid_t process, const CrashNotice& crash) {
    std::error_code ignored;
    const auto program = fs::read_symlink("/proc/" + std::to_string(process) + "/exe", ignored).filename();
    std::array<char, 64> address{};
    if (crash.signal == SIGSEGV || crash.signal == SIGBUS) {
        std::snprintf(address.data(), address.size(), " at address 0x%llx",
                      static_cast<unsigned long long>(crash.address));
    }
    return program.string() + ", process " + std::to_string(process) + ", " + now("%Y-%m-%d %H:%M:%S UTC") +
           "\n" + strsignal(crash.signal) + address.data() + " in thread " + std::to_string(crash.thread) +
           "\n\n" + describeStacks(process, crash.thread);
}

void report(pid_t process, const CrashNotice& crash, const Options& options, const ReportStore& store) {
    const auto name = now("%Y%m%d-%H%M%S-") + std::to_string(process) + ".txt";
    Report report;
    report.addFile("upload_file_minidump", name, describe(process, crash));
    for (const auto& [key, value] : options.annotations) report.addField(key, value);
    for (const auto& [key, path] : options.attachments) {
        report.addFile(key, fs::path(path).filename(), readAttachment(path, options.secretWords));
    }
    store.add(name, report.text());
}

bool answer() {
    return send(STDIN_FILENO, "", 1, MSG_NOSIGNAL) == 1;
}

} // namespace

int main(int count, char** arguments) {
    const auto options = read(count, arguments);
    const auto client = getppid();
    std::array<char, 16384> address{};
    const auto size = recv(STDIN_FILENO, address.data(), address.size(), 0);
    if (size <= 0 || options.database.empty() || !answer()) return EXIT_FAILURE;

    // Symbols come from this computer alone.
    unsetenv("DEBUGINFOD_URLS");
    const ReportStore store(options.database);
    Uploads uploads(store, std::string(address.data(), static_cast<std::size_t>(size)));
    CrashNotice crash{};
    if (recv(STDIN_FILENO, &crash, sizeof(crash), 0) == sizeof(crash)) {
        report(client, crash, options, store);
        answer();
        uploads.finish(std::chrono::seconds(60));
    }
    // An upload under way is no reason to stay, and begins anew next time.
    std::quick_exit(EXIT_SUCCESS);
}
