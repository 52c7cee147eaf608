#include <poll.h>
#include <signal.h>
#include <strings.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>

#include "Command.h"
#include "Table.h"
#include "platform/state/Sessions.h"
#include "platform/system/Consent.h"
#include "platform/system/Process.h"
#include "platform/system/ProcessTable.h"
#include "processthreadsapi.h"
#include "text/Text.h"
#include "text/json/Json.h"
#include "text/json/JsonObjectWriter.h"

namespace {

using namespace platform;
using std::chrono::milliseconds;
using std::chrono::system_clock;

std::string nameOf(const std::wstring& sid) {
    const auto account = findAccount(sid);
    return text::toUtf8(account ? account->name : sid);
}

constexpr std::string_view brand = "Veyradesk";

bool isOfClient(const std::filesystem::path& program) {
    return program.filename().string().rfind(brand, 0) == 0;
}

// Returns "Service" for the client's VeyradeskService.exe.
std::string shortName(const std::filesystem::path& program) {
    return program.stem().string().substr(isOfClient(program) ? brand.size() : 0);
}

std::vector<RunningProcess> otherProcesses() {
    auto all = runningProcesses();
    all.erase(std::remove_if(all.begin(), all.end(),
                             [](const auto& process) { return process.id == GetCurrentProcessId(); }),
              all.end());
    return all;
}

void list(const Arguments&) {
    std::vector<std::vector<std::string>> rows{{"PROCESS", "SESSION", "USER", "PROGRAM"}};
    for (const auto& process : otherProcesses()) {
        rows.push_back({std::to_string(process.id), std::to_string(process.identity.session),
                        nameOf(process.identity.sid), process.executable});
    }
    for (const auto& process : shellProcesses()) {
        rows.push_back({std::to_string(process.id), std::to_string(process.session),
                        text::toUtf8(process.user.name), text::toUtf8(process.name)});
    }
    printTable(rows);
}

// Sends a signal to a process by its number, or to all processes with this program of the client.
void send(const Arguments& arguments, int number, const char* done) {
    const auto& wanted = arguments[0];
    std::vector<std::string> names;
    int count = 0;
    for (const auto& process : otherProcesses()) {
        const auto name = shortName(process.executable);
        if (isOfClient(process.executable)) names.push_back(name);
        const bool isNamed = isOfClient(process.executable) && strcasecmp(wanted.c_str(), name.c_str()) == 0;
        if (!isNamed && wanted != std::to_string(process.id)) continue;
        // Hold the process by its descriptor: its id may already belong to another program.
        const auto held = HostProcess::open(process.id);
        if (!held || held->descriptor() < 0 || held->executable() != process.executable) continue;
        if (syscall(SYS_pidfd_send_signal, held->descriptor(), number, nullptr, 0) != 0) continue;
        std::printf("%s (%u) %s.\n", name.c_str(), process.id, done);
        ++count;
    }
    if (count > 0) return;
    std::sort(names.begin(), names.end());
    names.erase(std::unique(names.begin(), names.end()), names.end());
    std::string known;
    for (const auto& name : names) known += (known.empty() ? "; there are " : ", ") + name;
    throw Refusal("no program " + wanted + " runs" + known);
}

void kill(const Arguments& arguments) {
    send(arguments, SIGKILL, "was killed");
}

void freeze(const Arguments& arguments) {
    send(arguments, SIGSTOP, "is frozen");
}

void thaw(const Arguments& arguments) {
    send(arguments, SIGCONT, "goes on");
}

struct Program {
    std::string name;
    std::int64_t since; // milliseconds since 1970
    DWORD session;
    bool isFrozen;

    bool operator==(const Program& other) const { return isFrozen == other.isFrozen; }
};

struct User {
    std::string name;
    bool isLocked;

    bool operator==(const User& other) const { return name == other.name && isLocked == other.isLocked; }
};

// The visible state of the machine. A process is identified by its id and its start.
struct View {
    std::map<std::int64_t, Program> programs;
    std::map<DWORD, User> users;
    // The program whose consent prompt is open.
    std::string prompt;

    bool operator==(const View& other) const {
        return programs == other.programs && users == other.users && prompt == other.prompt;
    }
};

milliseconds sinceEpoch() {
    return std::chrono::duration_cast<milliseconds>(system_clock::now().time_since_epoch());
}

// The start of the host. Processes store their start relative to it.
milliseconds hostStart() {
    timespec sinceStart{};
    clock_gettime(CLOCK_BOOTTIME, &sinceStart);
    return sinceEpoch() - milliseconds(sinceStart.tv_sec * 1000 + sinceStart.tv_nsec / 1'000'000);
}

View look() {
    static const auto start = hostStart().count();
    static const auto ticks = sysconf(_SC_CLK_TCK);
    static ProcessWatch processes;
    View view;
    for (const auto& process : processes.look()) {
        if (!isOfClient(process.executable)) continue;
        const auto status = readProcessStatus(process.id);
        if (!status || status->hasEnded || status->isCopy) continue;
        const auto since = start + static_cast<std::int64_t>(status->key.startTime) * 1000 / ticks;
        view.programs[status->key.number()] = {shortName(process.executable), since, process.identity.session,
                                               status->isFrozen};
    }
    for (const auto& session : sessions()) {
        if (session.user && session.id != 0)
            view.users[session.id] = {text::toUtf8(session.user->name), session.locked};
    }
    if (const auto prompt = openPrompt()) view.prompt = prompt->program;
    return view;
}

using persistence::JsonAllocator;
using persistence::JsonObjectWriter;
using persistence::JsonValue;

bool toJsonValue(const std::pair<const std::int64_t, Program>& entry, JsonValue& target,
                 JsonAllocator& allocator) {
    const auto& [key, program] = entry;
    return JsonObjectWriter(target, allocator)
        .write("id", ProcessKey::fromNumber(key).id)
        .write("name", program.name)
        .write("since", program.since)
        .write("session", program.session)
        .write("frozen", program.isFrozen)
        .ok();
}

bool toJsonValue(const std::pair<const DWORD, User>& entry, JsonValue& target, JsonAllocator& allocator) {
    const auto& [session, user] = entry;
    return JsonObjectWriter(target, allocator)
        .write("session", session)
        .write("name", user.name)
        .write("locked", user.isLocked)
        .ok();
}

template <class Map>
JsonValue toList(const Map& map, JsonAllocator& allocator) {
    JsonValue list(rapidjson::kArrayType);
    for (const auto& entry : map) {
        JsonValue element;
        toJsonValue(entry, element, allocator);
        list.PushBack(element, allocator);
    }
    return list;
}

void printObject(const View& view) {
    rapidjson::Document event(rapidjson::kObjectType);
    auto& allocator = event.GetAllocator();
    event.AddMember("event", "machine", allocator);
    event.AddMember("time", std::int64_t(sinceEpoch().count()), allocator);
    event.AddMember("programs", toList(view.programs, allocator), allocator);
    event.AddMember("users", toList(view.users, allocator), allocator);
    event.AddMember("prompt", view.prompt, allocator);
    std::printf("%s\n", persistence::toJsonText(event).c_str());
}

template <class Who>
void printLine(const Who& who, const char* what) {
    const auto seconds = system_clock::to_time_t(system_clock::now());
    std::tm local{};
    localtime_r(&seconds, &local);
    std::printf("%02d:%02d:%02d  %-15s  %s\n", local.tm_hour, local.tm_min, local.tm_sec, who.c_str(), what);
}

void printChanges(const View& before, const View& after) {
    for (const auto& [key, program] : before.programs) {
        if (!after.programs.count(key)) printLine(program.name, "has ended");
    }
    for (const auto& [key, program] : after.programs) {
        const auto known = before.programs.find(key);
        if (known == before.programs.end()) {
            printLine(program.name, "runs");
        } else if (known->second.isFrozen != program.isFrozen) {
            printLine(program.name, program.isFrozen ? "is frozen" : "goes on");
        }
    }
    if (!after.prompt.empty() && after.prompt != before.prompt)
        printLine(after.prompt, "asks to run as administrator; see: consent");
    for (const auto& [session, user] : before.users) {
        if (!after.users.count(session)) printLine(user.name, "has signed out");
    }
    for (const auto& [session, user] : after.users) {
        const auto known = before.users.find(session);
        if (known == before.users.end()) {
            printLine(user.name, "is signed in");
        } else if (known->second.isLocked != user.isLocked) {
            printLine(user.name, user.isLocked ? "has locked the screen" : "has unlocked the screen");
        }
    }
}

void watch(const Arguments& arguments) {
    if (!arguments.empty() && arguments[0] != "json") throw Refusal("the form can only be \"json\"");
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    auto known = look();
    if (!arguments.empty()) printObject(known);
    // Sleep until the reader of the output has gone. Some outputs never report this.
    pollfd reader{STDOUT_FILENO, 0, 0};
    while (poll(&reader, 1, 200) == 0) {
        auto view = look();
        if (view == known) continue;
        arguments.empty() ? printChanges(known, view) : printObject(view);
        known = std::move(view);
    }
}

} // namespace

const std::vector<Command> processCommands = {
    {"processes", "", "the programs of this machine", list},
    {"kill", "PROGRAM", "end a program as a crash would, by its name or number", kill},
    {"freeze", "PROGRAM", "let it hang", freeze},
    {"thaw", "PROGRAM", "let it go on", thaw},
    {"watch", "[json]", "tell what changes; as JSON, how everything is after each change", watch},
};
