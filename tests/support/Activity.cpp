#include "support/Activity.h"

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <thread>

namespace fs = std::filesystem;

namespace {

struct Usage {
    // How often the thread went to sleep. It woke up as often.
    std::int64_t sleeps = 0;
    std::int64_t nanoseconds = 0;
};

std::string contents(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The name of a process or thread.
std::string nameOf(const fs::path& task) {
    auto name = contents(task / "comm");
    if (!name.empty()) name.pop_back();
    return name;
}

Usage usageOf(const fs::path& thread) {
    Usage usage;
    std::istringstream(contents(thread / "schedstat")) >> usage.nanoseconds;
    const auto status = contents(thread / "status");
    const std::string name = "\nvoluntary_ctxt_switches:";
    const auto found = status.find(name);
    if (found != std::string::npos) usage.sleeps = std::atoll(status.c_str() + found + name.size());
    return usage;
}

// The names of the client's programs end with ".exe".
std::map<std::string, Usage> takeUsage(const std::set<std::string>& others) {
    const auto machine = std::string("MACHINE_DIR=") + std::getenv("MACHINE_DIR") + '\0';
    std::map<std::string, Usage> all;
    std::error_code ended;
    for (const auto& process : fs::directory_iterator("/proc")) {
        auto program = fs::read_symlink(process.path() / "exe", ended).filename();
        if (program.extension() != ".exe") {
            // For a script, this is the interpreter.
            program = nameOf(process.path());
            if (others.count(program) == 0) continue;
        }
        if (contents(process.path() / "environ").find(machine) == std::string::npos) continue;
        for (const auto& thread : fs::directory_iterator(process.path() / "task", ended)) {
            all[program.string() + ' ' + process.path().filename().string() + ", thread " +
                thread.path().filename().string() + " (" + nameOf(thread.path()) + ")"] =
                usageOf(thread.path());
        }
    }
    return all;
}

} // namespace

Activity::Share Activity::total(const std::string& program) const {
    Share sum;
    for (const auto& [thread, share] : threads) {
        if (thread.rfind(program, 0) != 0) continue;
        sum.wakeUps += share.wakeUps;
        sum.corePercent += share.corePercent;
    }
    return sum;
}

std::string Activity::description() const {
    std::ostringstream text;
    for (const auto& [thread, share] : threads)
        text << thread << ": " << share.wakeUps << " wake-ups a second, " << share.corePercent
             << " % of a core\n";
    return text.str();
}

Activity watchActivity(std::chrono::seconds duration, const std::set<std::string>& others) {
    const auto before = takeUsage(others);
    const auto start = std::chrono::steady_clock::now();
    std::this_thread::sleep_for(duration);
    const auto after = takeUsage(others);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();

    Activity activity;
    for (const auto& [thread, usage] : after) {
        const auto found = before.find(thread);
        const Usage first = found == before.end() ? Usage{} : found->second;
        if (usage.sleeps == first.sleeps) continue;
        activity.threads[thread] = {
            static_cast<double>(usage.sleeps - first.sleeps) / seconds,
            static_cast<double>(usage.nanoseconds - first.nanoseconds) / 1e7 / seconds};
    }
    return activity;
}
