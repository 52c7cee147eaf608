/*
 * Asks rc::isForegroundOutOfReach in a forked process that gives up its root rights, while the
 * parent stays root and opens the windows. The child's messages keep the two in step: the second
 * terminal, which runs as the child's user, is opened only after the child has reported on the
 * first one. The child polls, because a window appears some time after its program starts.
 */
#include "remote-control/InputReach.h"

#include <unistd.h>

#include <catch2/catch.hpp>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <vector>

#include "support/ForkedProcess.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

TEST_CASE("A window of the administrator's in front is out of an ordinary user's reach, their own is not") {
    // This test needs two users.
    if (geteuid() != 0) return;
    // The programs end with the screen.
    std::vector<std::unique_ptr<std::FILE, decltype(&pclose)>> programs;
    const auto open = [&](const std::string& user) {
        programs.emplace_back(
            popen(("exec setpriv --pdeathsig TERM " + user + " xterm 2> /dev/null").c_str(), "w"), &pclose);
    };
    const TestMachine machine;
    const MachineScreen screen("400x300");
    REQUIRE(std::system(("chown -R nobody " + machine.folder().string()).c_str()) == 0);

    ForkedProcess user([&](const ForkedProcess::Tell& tell) {
        // The group goes first, since without root rights it could no longer be changed.
        if (setgid(65534) != 0 || setuid(65534) != 0) return 1;
        const auto becomes = [](bool isOutOfReach) {
            return Installation::waitFor([&] { return rc::isForegroundOutOfReach() == isOutOfReach; });
        };
        tell(becomes(true) ? "out of reach" : "never out of reach");
        tell(becomes(false) ? "in reach" : "never in reach");
        return 0;
    });
    open("");
    CHECK(user.hear() == "out of reach");
    open("--clear-groups --regid 65534 --reuid 65534");
    CHECK(user.hear() == "in reach");
}
