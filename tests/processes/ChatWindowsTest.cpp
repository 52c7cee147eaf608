// The customer's chat in real windows, whatever restarts and is cut while both sides write.

#include <catch2/catch.hpp>
#include <thread>

#include "support/ScreenReader.h"
#include "support/ScreenSession.h"

namespace {

// A remembered process of this program is what tells the new windows from the old ones after a
// crash or a restart.
constexpr auto windows = "VeyradeskUi.exe";

// The text stands between single quotes in a shell command, so it must not contain one. Without a
// Return it stays an unsent draft.
void type(const std::string& text) {
    runOnHost("xdotool type --delay 5 '" + text + "'");
}
void write(const std::string& text) {
    type(text);
    runOnHost("xdotool key Return");
}

} // namespace

TEST_CASE("The chat is whole and in its order in every window, and nothing that is written gets lost") {
    const ScreenReader reader(windows);
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const auto& [backend, client] = std::tie(session.backend, session.client);
    reader.start();
    const auto canWrite = [&] { return reader.hasFocus("text: Enter your message here"); };
    // What people have written, in the order in which it stands there.
    const auto stands = [&](const std::vector<std::string>& lines) {
        std::string chat;
        const bool isThere = Installation::waitFor([&] {
            chat = reader.text("label: ");
            std::size_t place = 0;
            for (const auto& line : lines) {
                // Each search begins where the last line was found, which enforces the order but
                // lets other lines stand between. In "label: One\nlabel: Two\n", One is found at 0
                // and Two at 11. The line break keeps "One" from matching a longer line.
                place = chat.find("label: " + line + '\n', place);
                if (place == std::string::npos) return false;
                // Once.
                if (chat.find("label: " + line + '\n', place + 1) != std::string::npos) return false;
            }
            return true;
        });
        INFO(chat);
        CHECK(isThere);
    };
    const auto crash = [&] {
        // The process has to be noted before the kill, so that the caller can wait for a different
        // one.
        const auto process = client.waitForProcess(windows);
        client.play("kill Ui");
        return process;
    };

    backend.tell("pick-up 1 Anna");
    backend.tell("chat 1 One");
    stands({"One"});
    REQUIRE(canWrite());
    type("half a sen");
    // The draft needs time to get out of the windows before they are killed, as the rest of the
    // sentence is typed into new ones.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    auto former = crash();
    // While there are no windows.
    backend.tell("chat 1 Two");
    client.waitForProcess(windows, former);
    stands({"One", "Two"});
    REQUIRE(canWrite());
    // Only the rest is typed: the whole sentence can come about only if the draft has survived the
    // crash.
    write("tence");
    stands({"One", "Two", "half a sentence"});
    CHECK(Installation::waitFor(
        [&] { return backend.sessionEvents().back().find("half a sentence") != std::string::npos; }));

    backend.tell("refuse");
    backend.tell("cut");
    CHECK(reader.reads("label: Session reconnecting..."));
    REQUIRE(canWrite());
    write("Are you there?");
    stands({"One", "Two", "half a sentence", "Session reconnecting...", "Are you there?"});
    // The computer's restart takes both processes.
    former = client.waitForProcess(windows);
    client.play("restart");
    client.waitForProcess(windows, former);
    stands({"One", "Two", "half a sentence", "Are you there?"});
    backend.tell("back");
    backend.tell("chat 1 Three");
    // Anna's line comes later but stands first, because the customer's was written while the
    // connection was cut.
    stands({"One", "Two", "half a sentence", "Three", "Are you there?"});
}
