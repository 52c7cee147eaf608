// A server that has been broken into, and says more than anybody can deal with.

#include <algorithm>
#include <fstream>
#include <future>
#include <thread>

#include <catch2/catch.hpp>

#include "remote-control/protocol/datachannel_generated.h"
#include "session/ServiceMessages.h"
#include "support/Customer.h"
#include "support/Sanitized.h"
#include "support/ScreenSession.h"
#include "support/SupportSession.h"
#include "text/Base64.h"

namespace {

constexpr std::uintmax_t allowedMegabytes = isSanitized ? 1000 : 300;

std::uintmax_t megabytesOf(unsigned process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/status");
    for (std::string word; file >> word;) {
        if (word == "VmRSS:" && file >> word) return std::stoul(word) / 1024;
    }
    return 0;
}

std::uintmax_t megabytesIn(const std::filesystem::path& folder) {
    std::uintmax_t bytes = 0;
    std::error_code gone;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        const auto size = file.file_size(gone);
        if (!gone) bytes += size;
    }
    return bytes >> 20;
}

using namespace servicemessages;

std::string inHexadecimal(const Bytes& bytes) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const auto byte : bytes) (text += digits[byte >> 4]) += digits[byte & 0xF];
    return text;
}

std::string signal(std::size_t size) {
    Builder builder;
    const auto text = builder.CreateString(std::string(size, 'x'));
    return inHexadecimal(finish(builder, SolvaneProtocol::CreateMediaMessage(builder, text)));
}

// The connection for other commands is busy with it.
std::future<std::string> flood(const StandIn& backend, int seconds, const std::string& message) {
    return std::async(std::launch::async, [&backend, seconds, message] {
        return backend.tell("flood all " + std::to_string(seconds) + ' ' + message);
    });
}

} // namespace

TEST_CASE("A server that floods the client fills neither the memory nor the disk, and keeps nobody") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    session.technician("chat 1 /diag set_log_level 0");
    const auto process = session.client.waitForProcess("VeyradeskService.exe");
    const auto logger = session.client.waitForProcess("VeyradeskLoggerProcess.exe");

    std::uintmax_t mostMemory = 0;
    std::uintmax_t mostDisk = 0;
    for (const std::size_t size : {100'000, 100}) {
        const auto end = flood(session.backend, 6, signal(size));
        while (end.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
            mostMemory = std::max({mostMemory, megabytesOf(process), megabytesOf(logger)});
            mostDisk = std::max(mostDisk, megabytesIn(session.client.folder() / "appdata"));
        }
    }
    CHECK(mostMemory < allowedMegabytes);
    CHECK(mostDisk < 100);
    session.technician("chat 1 Sorry!");
    CHECK(customer::sees("Sorry!"));

    const auto end = flood(session.backend, 15, signal(100));
    customer::play("close");
    CHECK(session.hasEnded());
    CHECK(end.wait_for(std::chrono::seconds(0)) != std::future_status::ready);
}

TEST_CASE("A technician's page that floods the client fills no memory, and the customer's pause is heard") {
    using namespace rc::datachannel;
    const ScreenSession session("1280x800");
    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    const auto process = session.client.waitForProcess("VeyradeskService.exe");
    browser.waitFor("document.querySelector('#screen video').videoWidth");
    browser.waitFor(R"((() => {
        const send = RTCDataChannel.prototype.send;
        RTCDataChannel.prototype.send = function(text) { send.call(window.channel = this, text); };
        return true;
    })())");
    browser.waitFor("!!window.channel");
    Builder builder;
    const auto rectangle = CreateDrawRectangle(builder, 0, 0, 1280, 700, 5, 1, 1).Union();
    builder.Finish(CreateToCustomer(builder, InboundPayload::DrawRectangle, rectangle));
    const auto message = common::util::base64Encode(builder.GetBufferPointer(), builder.GetSize());
    browser.waitFor("setInterval(() => { while (channel.bufferedAmount < 1e6) channel.send('" + message +
                    "'); }, 4)");

    std::this_thread::sleep_for(std::chrono::seconds(12));
    CHECK(megabytesOf(process) < allowedMegabytes);
    customer::play("pause");
    page.isTold("The customer has paused");
    // Nobody had to end it for that.
    CHECK(session.client.running("VeyradeskService.exe") == std::vector{process});
}
