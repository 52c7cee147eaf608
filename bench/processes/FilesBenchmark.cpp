// Measures the files of a session, with the client's real processes: two gigabytes in each direction compared
// with curl, a folder with 100,000 entries compared with `find`, and the delay of the chat meanwhile. Other
// load on the computer changes the times, so compare within one run.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include "LogTime.h"
#include "ProcessFigures.h"
#include "support/AnswerTimes.h"
#include "support/Built.h"
#include "support/Customer.h"
#include "support/SupportSession.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

constexpr auto mainProcess = "VeyradeskService.exe";
constexpr std::uintmax_t fileSize = 2'000'000'000;

double secondsFor(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

std::string outputOf(const std::string& command) {
    std::FILE* const pipe = popen(command.c_str(), "r");
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    if (pclose(pipe) != 0) throw std::runtime_error("this fails: " + command);
    return output;
}

void waitUntil(const std::function<bool()>& condition) {
    while (!condition()) std::this_thread::sleep_for(5ms);
}

class FileSession : public SupportSession {
public:
    FileSession() {
        fs::create_directory(folder);
        isListedAs("arrived");
        technician("pick-up 1 Anna");
        technician("say 1 FileBrowserCommandPayload {\"command_type\":\"RequestPermission\",\"command\":{}}");
        customer::sees("question Files");
        customer::play("allow");
        // The client reports this twice: when the customer is asked, and when the customer allows it.
        waitUntil([this] {
            const auto heard = backend.output();
            constexpr char answer[] = "FileBrowserPermission";
            return heard.find(answer) != heard.rfind(answer);
        });
        // A second session for the transfers with curl.
        technician("open 654321");
    }

    std::string curl(const std::string& arguments) const {
        return outputOf("curl -sSf --cacert " + built("authority/authority.crt") + " " + arguments);
    }
    // Offers a file to the customer of a session, and returns its id.
    std::string offer(int session, const fs::path& file) const {
        return curl("-T " + file.string() + " '" + backend.pageUrl() +
                    "page/files?session=" + std::to_string(session) + "&name=big'")
            .substr(0, 36);
    }
    bool hasHappened(const std::string& event, const std::string& name) const {
        const auto events = backend.sessionEvents();
        return std::any_of(events.begin(), events.end(), [&](const auto& line) {
            return line.find(event) != std::string::npos && line.find(name) != std::string::npos;
        });
    }

    const fs::path folder = client.machine().folder() / "files";
};

// The memory of the main process in MB. "VmHWM" is the largest since the last call.
double takeMemory(const FileSession& session, const std::string& name) {
    const auto process = session.client.running(mainProcess).at(0);
    const double megabytes = memory(name, process);
    std::ofstream("/proc/" + std::to_string(process) + "/clear_refs") << 5;
    return megabytes;
}

// Measures how long the chat waits for answers until `isOver` returns true.
void chatUntil(benchmark::State& state, const FileSession& session, const std::string& name,
               const std::function<bool()>& isOver) {
    const auto before = session.backend.output().size();
    while (!isOver()) {
        session.technician("chat 1 /diag get_applet_version");
        std::this_thread::sleep_for(20ms);
    }
    auto times = answerTimes(session.backend.output().substr(before));
    std::sort(times.begin(), times.end());
    state.counters[name + "_median_ms"] = times.empty() ? -1 : times[times.size() / 2];
    state.counters[name + "_longest_ms"] = times.empty() ? -1 : times.back();
}
auto after(std::chrono::seconds time) {
    return [end = std::chrono::steady_clock::now() + time] { return std::chrono::steady_clock::now() > end; };
}

void compare(benchmark::State& state, double whole, double bare) {
    state.counters["whole_s"] = whole;
    state.counters["bare_s"] = bare;
    state.counters["times_bare"] = whole / bare;
}

void upload(benchmark::State& state) {
    const FileSession session;
    const auto file = session.folder / "big";
    std::ofstream(file).close();
    fs::resize_file(file, fileSize);
    for (auto _ : state) {
        session.technician(
            R"(happen 2 FileTransferEventPayload {"event_type":"FileOffered","event":{"guid":"x"}})");
        const auto bare = secondsFor([&] {
            session.curl("-T " + file.string() + " '" + session.backend.url() + "/Transfer/Upload?guid=x'");
        });
        const auto idle = takeMemory(session, "VmRSS");
        const auto whole = secondsFor([&] {
            customer::play("send " + file.string());
            waitUntil([&] { return session.hasHappened("FileUploaded", ""); });
        });
        compare(state, whole, bare);
        state.counters["more_MB"] = takeMemory(session, "VmHWM") - idle;
    }
}
BENCHMARK(upload)->Iterations(1)->Unit(benchmark::kSecond);

void download(benchmark::State& state) {
    const FileSession session;
    const auto file = session.folder / "big", target = session.folder / "taken";
    std::ofstream(file).close();
    fs::resize_file(file, fileSize);
    for (auto _ : state) {
        const auto other = session.offer(2, file);
        const auto bare = secondsFor([&] {
            session.curl("-o " + target.string() + " '" + session.backend.url() +
                         "/Transfer/Download?guid=" + other + "'");
        });
        fs::remove(target);
        session.offer(1, file);
        customer::sees("file New big");
        const auto idle = takeMemory(session, "VmRSS");
        const auto whole = secondsFor([&] {
            customer::play("take " + target.string());
            waitUntil([&] { return fs::exists(target); });
        });
        compare(state, whole, bare);
        state.counters["more_MB"] = takeMemory(session, "VmHWM") - idle;
    }
}
BENCHMARK(download)->Iterations(1)->Unit(benchmark::kSecond);

void browse(const FileSession& session, const fs::path& folder) {
    session.technician(
        "say 1 FileBrowserCommandPayload {\"command_type\":\"BrowseFolder\",\"command\":{\"path\":\"" +
        folder.string() + "\"}}");
}

void longFolder(benchmark::State& state) {
    const FileSession session;
    const auto folder = session.folder / "long";
    fs::create_directory(folder);
    for (int i = 0; i < 100'000; ++i)
        std::ofstream(folder / ("A file of the customer's " + std::to_string(i)));
    for (auto _ : state) {
        const auto find = "find " + folder.string() + " -printf '%y %s %T@ %f\\n' > /dev/null";
        outputOf(find);
        const auto bare = secondsFor([&] { outputOf(find); });
        const auto from = session.backend.output().size();
        const auto whole = secondsFor([&] {
            browse(session, folder);
            waitUntil(
                [&] { return session.backend.output().find("FolderContent", from) != std::string::npos; });
        });
        compare(state, whole, bare);
    }
}
BENCHMARK(longFolder)->Iterations(1)->Unit(benchmark::kMillisecond);

// The longest time between two heartbeats, in seconds. They are sent every 3 seconds.
double longestPause(const std::string& log) {
    double longest = 0, last = 0;
    for (std::size_t at = 0; (at = log.find("Heartbeat received", at)) != std::string::npos; ++at) {
        const double time = timeOfLine(log, at) / 1000;
        if (last > 0) longest = std::max(longest, time - last);
        last = time;
    }
    return longest;
}

void chatMeanwhile(benchmark::State& state) {
    setenv("LD_PRELOAD", built("bench/libSlowFolder.so").c_str(), 1);
    const FileSession session;
    unsetenv("LD_PRELOAD");
    fs::create_directory(session.folder / "slow");
    const auto file = session.folder / "big", target = session.folder / "taken";
    std::ofstream(file).close();
    fs::resize_file(file, fileSize);
    session.offer(1, file);
    session.technician("chat 1 /diag set_log_level 0");
    for (auto _ : state) {
        chatUntil(state, session, "usual", after(5s));
        customer::play("take " + target.string());
        chatUntil(state, session, "download", [&] { return fs::exists(target); });
        customer::play("send " + target.string());
        chatUntil(state, session, "upload",
                  [&] { return customer::play("look").find("file Finished taken") != std::string::npos; });

        const auto from = session.backend.output().size();
        browse(session, session.folder / "slow");
        chatUntil(state, session, "slow_folder",
                  [&] { return session.backend.output().find("FolderContent", from) != std::string::npos; });
        state.counters["heartbeats_s"] = longestPause(session.client.log(mainProcess));
    }
}
BENCHMARK(chatMeanwhile)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
