#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "support/TestMachine.h"

// An installed client on a new simulated machine. The destructor ends all its processes and deletes its
// folder. With CLIENT_LINKS_OVER_QUEUES in the environment, the client's processes use message queues in
// place of local sockets. With CLIENT_DISK_MB, the client's files are on a separate disk of this size. This
// needs the rights of root.
class Installation {
public:
    using Arguments = std::vector<std::string>;

    // The session's parameters, for tests that write their own parameter file.
    static constexpr char session[] =
        R"("SessionId":"4711","BaseUrl":"https://127.0.0.1:9","WebsocketUrl":"https://127.0.0.1:9")";

    // The client has a session, so its main process keeps running, but the address of the servers leads
    // nowhere. A program without windows plays the customer's windows and the agent's tray, so no screen is
    // needed.
    explicit Installation(const std::string& name = "client");
    ~Installation();

    const TestMachine& machine() const { return _machine; }
    const std::filesystem::path& folder() const { return _folder; }

    // Writes "params.json" with these members, and with the members that only the client itself can set.
    void writeOwn(const std::string& members) const;

    // Replaces a program of the installation.
    void install(const std::filesystem::path& program, const std::string& name) const;

    // Starts a program of the installation as the signed-in user, and returns its process id.
    unsigned start(const std::string& program, const Arguments& arguments = {}) const;
    // Returns the exit code, or nothing when the process still runs after the time limit.
    std::optional<unsigned> waitForExit(unsigned processId,
                                        std::chrono::seconds limit = std::chrono::seconds(60)) const;

    // The ids of the processes that run this program of the installation.
    std::vector<unsigned> running(const std::string& program) const;
    // Waits for a process of this program other than the given one. Throws after a time limit.
    unsigned waitForProcess(const std::string& program, unsigned otherThan = 0) const;

    // log() returns the program's log so far. waitForLog() waits until the log contains the text.
    std::string log(const std::string& program, const std::string& suffix = {}) const;
    bool waitForLog(const std::string& program, const std::string& text,
                    const std::string& suffix = {}) const;

    // Runs the `machine` command on this machine, and returns its output.
    std::string play(const std::string& command) const;

    static bool waitFor(const std::function<bool()>& condition,
                        std::chrono::seconds limit = std::chrono::seconds(60));

private:
    std::filesystem::path makeDisk() const;

    const TestMachine _machine;
    const std::filesystem::path _folder;
};
