// Plays the programs that the agent has beside itself, as it is told: a runner by the name of its job, a
// module by the commands that it gets. What it does and hears it notes in "journal" beside the folder of its
// version, a line each: its version's folder, its process id, and the rest.
//
//     3 after 200      ends with 3, 200 ms later
//     deaf             a module: goes on when it is asked to end
//     endless          a runner: never ends

#include <sys/inotify.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace {

std::string contents(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void note(const std::string& what) {
    const auto folder = fs::read_symlink("/proc/self/exe").parent_path();
    const auto line = folder.filename().string() + ' ' + std::to_string(getpid()) + ' ' + what + '\n';
    std::ofstream(folder.parent_path() / "journal", std::ios::app) << line << std::flush;
}

void obey(const std::string& command) {
    int code = 0;
    unsigned delay = 0;
    if (std::sscanf(command.c_str(), "%d after %u", &code, &delay) != 2) return;
    usleep(delay * 1000);
    _exit(code);
}

// Files may seem a little older than they are.
const auto start = fs::file_time_type::clock::now() - std::chrono::milliseconds(100);
constexpr char terminateMessage[] = R"({"type":"TerminateApp"})";

// Takes what is there, in its order. Whoever was ended by force has left the reason to its successor.
std::vector<std::string> takeMessages(const fs::path& folder) {
    std::vector<fs::path> files;
    for (const auto& file : fs::directory_iterator(folder)) files.push_back(file.path());
    std::sort(files.begin(), files.end());
    std::vector<std::string> messages;
    for (const auto& file : files) {
        auto message = contents(file);
        if (message != terminateMessage || fs::last_write_time(file) >= start)
            messages.push_back(std::move(message));
        fs::remove(file);
    }
    return messages;
}

[[noreturn]] void serve(const fs::path& folder) {
    const int watch = inotify_init1(IN_CLOEXEC);
    inotify_add_watch(watch, folder.c_str(), IN_MOVED_TO | IN_CLOSE_WRITE);
    bool isDeaf = false;
    while (true) {
        for (const auto& message : takeMessages(folder)) {
            note("heard " + message);
            if (message == terminateMessage && !isDeaf) _exit(0);
            isDeaf |= message == "deaf";
            obey(message);
        }
        char events[4096];
        if (read(watch, events, sizeof(events)) < 0) _exit(1);
    }
}

} // namespace

int main(int count, char** arguments) {
    std::string all;
    const auto value = [&](const char* name) {
        for (int i = 1; i + 1 < count; ++i) {
            if (std::strcmp(arguments[i], name) == 0) return std::string(arguments[i + 1]);
        }
        return std::string();
    };
    for (int i = 1; i < count; ++i) all += '[' + std::string(arguments[i]) + ']';
    note("started " + all);
    if (const auto folder = value("--Communication:IpcFolderPath"); !folder.empty()) {
        note("token " + contents(value("--Authentication:TokenFilePath")));
        serve(folder);
    }
    obey(value("--Run:Id"));
    pause();
}
