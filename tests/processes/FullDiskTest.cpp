// A full disk is a usual reason to call support, so help has to begin there.

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <optional>

#include <catch2/catch.hpp>

#include "support/Built.h"
#include "support/Contents.h"
#include "support/Disturbance.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/Reach.h"
#include "support/ScreenReader.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"
#include "support/TechnicianAtWork.h"

namespace fs = std::filesystem;

namespace {

bool isRoot() {
    if (geteuid() != 0) WARN("This takes a disk of its own, and the rights of root.");
    return geteuid() == 0;
}

// A customer has downloaded the client, and now the disk is full.
struct Download {
    // The reader is for the windows of this program.
    Download(std::size_t room, const std::string& program) : reader(program) {
        reader.start();
        client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
        trustAuthority();
        servers.tell("open 123456");
        servers.download("/downloadApplet?pin=123456", client.folder() / "params.json");
        full.emplace(client.folder(), room);
    }

    const ScreenReader reader;
    const OwnDisk disk;
    const StandIn servers;
    const Installation client{"../users/root/Downloads"};
    const MachineScreen screen;
    std::optional<FullDisk> full;
};

// The technician and the customer speak about it, and the technician removes the file that fills the disk.
void makeRoom(const StandIn& servers, const ScreenReader& reader, const fs::path& folder) {
    const TechnicianAtWork technician(servers);
    servers.tell("chat 1 Which files do you still need?");
    CHECK(reader.reads("label: Which files do you still need?"));
    runOnHost("xdotool type --delay 20 'None of these.'");
    runOnHost("xdotool key Return");
    CHECK(Installation::waitFor([&] {
        const auto events = servers.sessionEvents();
        return std::any_of(events.begin(), events.end(),
                           [](const auto& event) { return contains(event, "None of these."); });
    }));
    runOnHost("cd '" + folder.string() +
              "' && (xterm -geometry 80x20+100+100 2> /dev/null &) &&"
              " timeout 30 xdotool search --sync --onlyvisible --class xterm windowactivate --sync");
    technician.screen.act("mousemove " + technician.at(300, 250) + " click 1");
    CHECK(isPointerAt(300, 250));
    technician.screen.act("type --delay 20 'rm filling; exit'");
    technician.screen.act("key Return");
    CHECK(Installation::waitFor([&] { return !fs::exists(folder / "filling"); }));
    servers.tell("chat 1 There is room again.");
    CHECK(reader.reads("label: There is room again."));
}

} // namespace

TEST_CASE("A customer whose disk is full gets help, and has room afterwards") {
    if (!isRoot()) return;
    const Download download(100'000, "VeyradeskUi.exe");
    const auto& [reader, disk, servers, client, screen, full] = download;
    REQUIRE(client.waitForExit(client.start("VeyradeskService.exe", {"-regsvc"})) == 0u);
    REQUIRE(Installation::waitFor([&] { return contains(servers.tell("customers"), "arrived"); }));
    makeRoom(servers, reader, client.folder());
}

TEST_CASE("A customer who has no room for the client reads so") {
    if (!isRoot()) return;
    // The second is a single block.
    const Download download(GENERATE(0, 4096), "msgbox.exe");
    const auto process = download.client.start("VeyradeskService.exe");
    CHECK(download.reader.reads("label: The disk is full."));
    runOnHost("xdotool key Return");
    CHECK(download.client.waitForExit(process).value_or(0) != 0);
    CHECK(contains(download.servers.tell("customers"), "waiting"));
}

TEST_CASE("A technician gets into a computer whose disk is full, and makes room") {
    if (!isRoot()) return;
    const ScreenReader reader("VeyradeskUi.exe");
    const OwnDisk disk;
    const Reach reach;
    reader.start();
    reach.install("1001");
    const auto isWithinReach = [&] { return reach.lists({"1 ", "Windows 10"}); };
    REQUIRE(isWithinReach());
    const auto folder = reach.folder("1001").parent_path();
    const FullDisk full(folder);
    reach.machine.play("restart");
    REQUIRE(isWithinReach());
    reach.service.tell("reach 1 Alex");
    REQUIRE(reach.shows("customers", {"1 picked up by Alex"}));
    makeRoom(reach.service, reader, folder);
    reach.service.tell("end 1");
    REQUIRE(reach.shows("customers", {"1 ended"}));
    reach.service.tell("reach 1 Alex");
    CHECK(reach.shows("customers", {"2 picked up by Alex"}));
}
