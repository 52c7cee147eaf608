// Files between a customer with the real client and a technician with a real browser.

#include <algorithm>
#include <fstream>
#include <iterator>
#include <random>

#include <catch2/catch.hpp>

#include "support/ScreenSession.h"

namespace {

std::string bytesOf(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

std::string randomBytes(std::size_t size) {
    std::independent_bits_engine<std::minstd_rand, 8, unsigned> engine(std::random_device{}());
    std::string bytes(size, '\0');
    std::generate(bytes.begin(), bytes.end(), engine);
    return bytes;
}

constexpr char chat[] = "Veyradesk Remote Support";

// The customer's keys, once a window with this title has them.
void press(const std::string& title, const std::string& keys) {
    REQUIRE(Installation::waitFor(
        [&] { return outputOf("xdotool getactivewindow getwindowname 2> /dev/null").find(title) == 0; }));
    runOnHost("xdotool " + keys);
}

} // namespace

TEST_CASE("The customer and the technician send each other files, and the technician looks for one") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    const auto& folder = session.client.folder();
    browser.click("[role=tab]", "Files");

    const auto choose = [&](const std::string& dialog, const std::filesystem::path& file) {
        press(dialog, "key ctrl+a type --delay 5 \"" + file.string() + '"');
        press(dialog, "key Return");
    };

    const auto ours = randomBytes(3'000'000);
    std::ofstream(folder / "his & <b>her's.bin") << ours;
    press(chat, "key shift+Tab space");
    choose("Open", folder / "his & <b>her's.bin");
    browser.click(".transfers button", "Save");
    browser.waitFor("document.querySelector('.transfers').innerText.includes('Saved')");
    // Chromium has its own ideas of a good name.
    CHECK((bytesOf(browser.download("his & _b_her's.bin")) == ours));

    const auto theirs = randomBytes(2'000'000);
    const auto upload = session.client.machine().folder() / "gr\u00fcn & <i>.bin";
    std::ofstream(upload) << theirs;
    browser.type("input[type=file]", upload.string());
    browser.waitFor("document.querySelector('.transfers').innerText.includes('Waits for the customer')");
    press(chat, "key shift+Tab shift+Tab shift+Tab space");
    choose("Save As", folder / "received.bin");
    browser.waitFor("document.querySelector('.transfers').innerText.includes('The customer has it')");
    CHECK(Installation::waitFor([&] { return bytesOf(folder / "received.bin") == theirs; }));

    browser.click(".folders button", "Look around");
    press("Veyradesk Remote Support", "key Tab space");
    for (const char* const name : {"/./", "tmp"}) browser.click(".folders td button", name);
    browser.click(".folders td button", folder.parent_path().parent_path().filename().string());
    for (const char* const name : {"Program Files", "client"}) browser.click(".folders td button", name);
    browser.click(".folders td button", "received.bin");
    CHECK((bytesOf(browser.download("received.bin")) == theirs));
    CHECK(browser.log() == "");
}
