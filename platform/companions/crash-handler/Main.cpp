// Waits until the program that has started it crashes, writes a report, and sends it to the monitoring
// server. It ends together with that program.
//
//     VeyradeskCrashHandler.exe --database=FOLDER [--attachment=NAME=FILE]...
//
// The standard input is a socket to the program. First it sends the server's address and the report's fields
// as NAME=VALUE, each after a zero byte. A crash is the second message. The handler answers each with one
// byte.

#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <map>
#include <string_view>

#include "Attachments.h"
#include "Report.h"
#include "ReportStore.h"
#include "Stacks.h"
#include "Uploads.h"
#include "platform/crash/CrashSignals.h"
#include "platform/system/Process.h"
#include "processthreadsapi.h"

namespace {

namespace fs = std::filesystem;
using platform::CrashNotice;

struct Options {
    fs::path database;
    std::map<std::string, std::string> annotations;
    std::map<std::string, std::string> attachments;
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
        if (name == "--attachment") options.attachments.insert(split(value));
    }
    return options;
}

// The server's address comes first.
std::string readIntroduction(std::string_view text, std::map<std::string, std::string>& annotations) {
    const auto takeLine = [&] {
        const auto line = text.substr(0, text.find('\0'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        return std::string(line);
    };
    auto address = takeLine();
    while (!text.empty()) annotations.insert(split(takeLine()));
    return address;
}

std::string now(const char* format) {
    const auto time = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&time, &utc);
    char text[64];
    return {text, std::strftime(text, sizeof(text), format, &utc)};
}

std::string programOf(pid_t process) {
    std::error_code ignored;
    return fs::read_symlink("/proc/" + std::to_string(process) + "/exe", ignored).filename();
}

std::string describe(pid_t process, const CrashNotice& crash) {
    std::array<char, 64> address{};
    if (crash.address != CrashNotice::noAddress) {
        std::snprintf(address.data(), address.size(), " at address 0x%llx",
                      static_cast<unsigned long long>(crash.address));
    }
    return std::string(strsignal(crash.signal)) + address.data() + " in thread " +
           std::to_string(crash.thread) + "\n\n" + describeStacks(process, crash.thread);
}

// Whether the program has crashed without a message. The socket closes a moment before the process ends, so
// wait for the end.
bool hasCrashedSilently(platform::HostProcess* client) {
    return client && client->wait(std::chrono::seconds(1)).value_or(false) &&
           client->exitCode() == EXCEPTION_ACCESS_VIOLATION;
}

class Reporter {
public:
    Reporter(const Options& options, const ReportStore& store, pid_t client)
        : _options(options), _store(store), _client(client), _program(programOf(client)) {}

    void report(const std::string& crash) const {
        const auto id = std::to_string(_client);
        const auto name = now("%Y%m%d-%H%M%S-") + id + ".txt";
        Report report;
        report.addFile("upload_file_minidump", name,
                       _program + ", process " + id + ", " + now("%Y-%m-%d %H:%M:%S UTC") + "\n" + crash);
        for (const auto& [key, value] : _options.annotations) report.addField(key, value);
        for (const auto& [key, path] : _options.attachments)
            report.addFile(key, fs::path(path).filename(), readAttachment(path));
        _store.add(name, report.text());
    }

private:
    const Options& _options;
    const ReportStore& _store;
    const pid_t _client;
    const std::string _program;
};

bool answer(char what) {
    return send(STDIN_FILENO, &what, 1, MSG_NOSIGNAL) == 1;
}

} // namespace

int main(int count, char** arguments) {
    // The server may close the connection at any time.
    std::signal(SIGPIPE, SIG_IGN);
    auto options = read(count, arguments);
    const auto client = getppid();
    std::array<char, 16384> text{};
    const auto size = recv(STDIN_FILENO, text.data(), text.size(), 0);
    if (size <= 0 || options.database.empty() || !answer(CrashNotice::ready)) return EXIT_FAILURE;

    const auto address = readIntroduction({text.data(), static_cast<std::size_t>(size)}, options.annotations);

    // Only use symbols of this computer, not those from a server.
    unsetenv("DEBUGINFOD_URLS");
    const ReportStore store(options.database);
    const Reporter reporter(options, store, client);
    const auto process = platform::HostProcess::open(static_cast<DWORD>(client));
    Uploads uploads(store, address);
    CrashNotice crash{};
    const bool isTold = recv(STDIN_FILENO, &crash, sizeof(crash), 0) == sizeof(crash);
    if (isTold) {
        reporter.report(describe(client, crash));
        answer(CrashNotice::reported);
    } else if (hasCrashedSilently(process.get())) {
        reporter.report(
            "Segmentation fault in a thread that could not say more; it may have used up its stack\n");
    } else {
        // Don't wait for an upload. It starts again next time.
        std::quick_exit(EXIT_SUCCESS);
    }
    uploads.finish(std::chrono::seconds(60));
    std::quick_exit(EXIT_SUCCESS);
}
