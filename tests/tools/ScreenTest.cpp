#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <cstdlib>
#include <fstream>

#include "platform/state/Settings.h"
#include "support/Built.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

namespace {

// Whether an X server accepts a client without a key.
bool isOpenToAnybody(const std::string& socketPath) {
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    socketPath.copy(address.sun_path, sizeof(address.sun_path) - 1);
    REQUIRE(connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0);
    const char greeting[12] = {'l', 0, 11};
    CHECK(write(socket, greeting, sizeof(greeting)) == sizeof(greeting));
    char answer = 0;
    CHECK(read(socket, &answer, 1) == 1);
    close(socket);
    return answer == 1;
}

} // namespace

TEST_CASE("A machine's screen is only open with its key, and ends with its program") {
    const TestMachine machine;
    std::string socket;
    {
        const MachineScreen screen("900x600");
        socket = "/tmp/.X11-unix/X" + platform::setting("display").substr(1);
        CHECK_FALSE(isOpenToAnybody(socket));

        const auto picture = machine.folder() / "picture.png";
        REQUIRE(std::system(
                    (built("tools/machine") + " picture " + picture.string() + " > /dev/null").c_str()) == 0);
        // A PNG file begins with its size.
        std::string header(24, '\0');
        std::ifstream(picture, std::ios::binary).read(header.data(), 24);
        CHECK(header.substr(16) == std::string("\0\0\x03\x84\0\0\x02\x58", 8));
    }
    CHECK(platform::setting("display").empty());
    CHECK(Installation::waitFor([&] { return access(socket.c_str(), F_OK) != 0; }));
}
