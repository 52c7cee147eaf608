#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "support/TestMachine.h"

// An installed client on a simulated machine of its own. Whatever still runs there when the test is over is
// ended, and the folder goes. With CLIENT_LINKS_OVER_QUEUES in a test's environment, the client's programs
// are linked over message queues and not over local sockets. With CLIENT_DISK_MB, all files of the client lie
// on a disk of that size, which nobody else uses; that takes the rights of root.
class Installation {
public:
    using Arguments = std::vector<std::string>;

    // The members for a test that writes its own parameters.
    static constexpr char session[] =
        R"("SessionId":"4711","BaseUrl":"https://127.0.0.1:9","WebsocketUrl":"https://127.0.0.1:9")";

    // The folder's name may hold what a customer's may. There is a session, whose servers nobody answers for:
    // a main process lives with it. The customer's windows and the agent's tray, which would need a screen,
    // are played by a program without any.
    explicit Installation(const std::string& name = "client");
    ~Installation();

    const TestMachine& machine() const { return _machine; }
    const std::filesystem::path& folder() const { return _folder; }

    // Writes "params.json" as an earlier start would have left it, with what only the client itself may set.
    void writeOwn(const std::string& members) const;

    // Puts a program in the place of one of the installation's.
    void install(const std::filesystem::path& program, const std::string& name) const;

    // Starts a program of the installation, as the signed-in user would; its process id.
    unsigned start(const std::string& program, const Arguments& arguments = {}) const;
    // Nothing when it still runs after that time.
    std::optional<unsigned> waitForExit(unsigned processId,
                                        std::chrono::seconds limit = std::chrono::seconds(60)) const;

    // The ids of the processes that run this program of the installation.
    std::vector<unsigned> running(const std::string& program) const;
    // The one that does, once it is another than the given one. Throws when that takes too long.
    unsigned waitForProcess(const std::string& program, unsigned otherThan = 0) const;

    // The program's log so far, and whether a text has come into it in time.
    std::string log(const std::string& program, const std::string& suffix = {}) const;
    bool waitForLog(const std::string& program, const std::string& text,
                    const std::string& suffix = {}) const;

    // The `machine` command, played on this machine; what it printed.
    std::string play(const std::string& command) const;

    static bool waitFor(const std::function<bool()>& condition,
                        std::chrono::seconds limit = std::chrono::seconds(60));

private:
    std::filesystem::path makeDisk() const;

    const TestMachine _machine;
    const std::filesystem::path _folder;
};
