// Files between a customer with the real client and a technician, who has a real browser or only curl.

#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <fstream>
#include <functional>
#include <iterator>
#include <random>
#include <thread>

#include <catch2/catch.hpp>

#include "support/Contents.h"
#include "support/Customer.h"
#include "support/HeldFile.h"
#include "support/ScreenReader.h"
#include "support/ScreenSession.h"
#include "support/SupportSession.h"

namespace fs = std::filesystem;

namespace {

// A file that doesn't exist gives an empty string, just as an empty one does. This allows waiting
// for the content of a file that has yet to appear.
std::string bytesOf(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

std::string randomBytes(std::size_t size) {
    // The engine gives eight bits at a time. It is seeded anew in each call, so two contents of
    // some length practically never agree, and there is no seed to repeat them.
    std::independent_bits_engine<std::minstd_rand, 8, unsigned> engine(std::random_device{}());
    std::string bytes(size, '\0');
    std::generate(bytes.begin(), bytes.end(), engine);
    return bytes;
}

// The customer's keys, once a window with this title has them.
void press(const std::string& title, const std::string& keys) {
    REQUIRE(Installation::waitFor(
        [&] { return outputOf("xdotool getactivewindow getwindowname 2> /dev/null").find(title) == 0; }));
    // Which it takes once it could be seen.
    runOnHost("xdotool sleep 1 " + keys);
}

} // namespace

TEST_CASE("The customer and the technician send each other files, and the technician looks for one") {
    const ScreenReader reader("VeyradeskUi.exe");
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    reader.start();
    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    const auto& folder = session.client.folder();
    browser.click("[role=tab]", "Files");

    const auto choose = [&](const std::string& dialog, const std::filesystem::path& file) {
        // Ctrl+A makes the path replace what the dialog suggests. The quotation marks are for the
        // shell, as the names contain spaces, "&" and "<".
        press(dialog, "key ctrl+a type --delay 5 \"" + file.string() + '"');
        press(dialog, "key Return");
    };

    const auto ours = randomBytes(3'000'000);
    // The name contains what HTML and the shell treat specially, so it shows whether both sides
    // handle it as plain text.
    std::ofstream(folder / "his & <b>her's.bin") << ours;
    reader.pressButton("Send file", "shift+Tab");
    choose("Open", folder / "his & <b>her's.bin");
    // It comes without a click, and another time with one.
    CHECK(Installation::waitFor([&] { return bytesOf(browser.download("his & _b_her's.bin")) == ours; }));
    browser.click(".transfers button", "Save");
    browser.waitFor("document.querySelector('.transfers').innerText.includes('Saved')");
    // Chromium has its own ideas of a good name.
    CHECK((bytesOf(browser.download("his & _b_her's.bin")) == ours));

    const auto theirs = randomBytes(2'000'000);
    const auto upload = session.client.machine().folder() / "gr\u00fcn & <i>.bin";
    std::ofstream(upload) << theirs;
    browser.type("input[type=file]", upload.string());
    browser.waitFor("document.querySelector('.transfers').innerText.includes('Waits for the customer')");
    reader.pressButton("Download", "shift+Tab shift+Tab shift+Tab");
    // Only an administrator saves where programs are.
    const auto received = session.client.machine().folder() / "received.bin";
    choose("Save As", received);
    browser.waitFor("document.querySelector('.transfers').innerText.includes('The customer has it')");
    CHECK(Installation::waitFor([&] { return bytesOf(received) == theirs; }));

    // Slow servers keep the file on its way long enough for "Cancel" to be pressed.
    session.backend.tell("late 100000");
    reader.pressButton("Send file", "shift+Tab");
    choose("Open", received);
    browser.waitFor("document.querySelector('.transfers').innerText.includes('Is coming')");
    reader.pressButton("Cancel", "shift+Tab shift+Tab");
    // A question that has not been seen yet takes no answer.
    press("File Transfer", "sleep 0.5 key Tab space");
    browser.waitFor("document.querySelector('.transfers').innerText.includes(\"Stopped at the customer's\")");
    session.backend.tell("back");

    // Puts a file with known content where the technician will look for one below.
    std::filesystem::copy(received, folder);
    // The question has the chat's title.
    const auto activeWindow = [] { return outputOf("xdotool getactivewindow 2> /dev/null"); };
    const auto chatWindow = activeWindow();
    browser.click(".folders button", "Look around");
    REQUIRE(Installation::waitFor([&] {
        const auto window = activeWindow();
        // xdotool prints nothing while no window is active, and that must not pass for a new
        // window.
        return !window.empty() && window != chatWindow;
    }));
    // Nobody answers what they have not read.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    // Meanwhile the technician still sees the screen.
    CHECK(browser.waitFor("String(document.querySelector('video.away'))") == "\"null\"");
    runOnHost("xdotool key Tab space");
    // The way down starts at the root and expects the machine's folder directly in /tmp. With
    // another temporary folder these clicks find nothing.
    for (const char* const name : {"/", "tmp"}) browser.click(".folders td button", name);
    browser.click(".folders td button", folder.parent_path().parent_path().filename().string());
    for (const char* const name : {"Program Files", "client"}) browser.click(".folders td button", name);
    // What was clicked has gone, and the keyboard is where it has led.
    browser.waitFor("document.querySelector('.folders nav :focus').innerText === 'client'");
    browser.click(".folders td button", "received.bin");
    CHECK((bytesOf(browser.download("received.bin")) == theirs));
    CHECK(browser.log() == "");
}

TEST_CASE("Whatever comes in a file's way, both sides hear how it ended, and the next one gets through") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& service = session.backend;
    const auto folder = session.client.machine().folder() / "files";
    std::filesystem::create_directory(folder);

    // For the shell. A path with an apostrophe would end the quotation too early.
    const auto quoted = [](const std::filesystem::path& path) { return "'" + path.string() + "'"; };
    const auto hears = [&](const std::string& event, const std::string& guid) {
        return Installation::waitFor([&] {
            const auto events = service.sessionEvents();
            return std::any_of(events.begin(), events.end(), [&](const auto& line) {
                // Both have to stand in the same event; the kind in one and the GUID in another
                // proves nothing about this file.
                return line.find(event) != std::string::npos && line.find(guid) != std::string::npos;
            });
        });
    };
    // Files by their names, which come once.
    const auto customerSends = [&](const std::string& name, const std::string& bytes = "abc") {
        std::ofstream(folder / name) << bytes;
        customer::play("send " + quoted(folder / name));
        CHECK(customer::sees("file New " + name));
    };
    const auto guidOf = [&](const std::string& name) {
        // Letters that are not plain are written as numbers there.
        const auto plain = name.substr(name.rfind(' ') + 1);
        REQUIRE(hears("FileOffered", plain));
        const auto events = service.sessionEvents();
        const auto line = *std::find_if(events.begin(), events.end(), [&](const auto& event) {
            return event.find(plain) != std::string::npos;
        });
        constexpr char member[] = "\"guid\": \"";
        return line.substr(line.find(member) + sizeof(member) - 1, 36);
    };
    const auto technicianSends = [&](const std::string& name, const std::string& content = {}) {
        // Without a content the name is the content, which is what the checks below compare with.
        // An empty file can therefore not be sent this way.
        std::ofstream(folder / name) << (content.empty() ? name : content);
        const auto guid = outputOf("curl -sf -T " + quoted(folder / name) + " '" + service.pageUrl() +
                                   "page/files?session=1&name=" + name + "'");
        REQUIRE(customer::sees("file New " + name));
        return guid.substr(0, 36);
    };
    // Inside this lambda's scope the name hides the system's kill, hence the two colons. It
    // returns only when another process has taken the place of the killed one.
    const auto kill = [&](const char* program) {
        const auto process = session.client.waitForProcess(program);
        ::kill(static_cast<pid_t>(process), SIGKILL);
        session.client.waitForProcess(program, process);
    };
    // Follows a file of the customer through to the end: finished in the window, uploaded,
    // downloaded by the technician with the same bytes, and reported as finished.
    const auto isWhole = [&](const std::string& name, const std::string& bytes) {
        CHECK(customer::sees("file Finished " + name));
        const auto guid = guidOf(name);
        CHECK(hears("FileUploaded", guid));
        runOnHost("curl -sfo " + quoted(folder / "fetched") + " '" + service.pageUrl() +
                  "page/files?file=" + guid + "'");
        CHECK((bytesOf(folder / "fetched") == bytes));
        CHECK(hears("FileTransferFinished", guid));
    };

    // A file without a single byte still has to pass through all the steps.
    customerSends("empty", "");
    isWhole("empty", "");
    const auto bytes = randomBytes(5'000'000);
    customerSends("gr\u00fcn & <i>.bin", bytes);
    isWhole("gr\u00fcn & <i>.bin", bytes);

    const std::string target = "take " + quoted(folder / "taken");
    const auto taken = technicianSends("taken.txt");
    customer::play(target);
    CHECK(customer::sees("file Finished taken.txt"));
    CHECK(hears("FileTransferFinished", taken));
    CHECK(bytesOf(folder / "taken") == "taken.txt");

    // Either side changes its mind.
    service.tell("late 100000");
    customerSends("withdrawn");
    CHECK(customer::sees("file InProgress withdrawn"));
    customer::play("cancel");
    CHECK(customer::sees("file Cancelled withdrawn"));
    CHECK(hears("FileTransferCancelled", guidOf("withdrawn")));
    const auto stopped = technicianSends("stopped");
    // The earlier file has to go, so that a "taken" found later can only come from the transfer
    // that is stopped.
    std::filesystem::remove(folder / "taken");
    customer::play(target);
    CHECK(hears("FileDownloadStarted", stopped));
    service.tell("cancel-file 1 " + stopped);
    CHECK(customer::sees("file Cancelled stopped by Anna"));
    // ls prints one name in each line here, so "taken" with a line break is the name's end. The
    // unfinished file has to disappear after the cancellation.
    CHECK(Installation::waitFor(
        [&] { return outputOf("ls " + quoted(folder)).find("taken\n") == std::string::npos; }));

    service.tell("back");

    // The network wants the customer to sign in first, and answers everything with that page.
    const auto note = technicianSends("note.txt");
    // A success code with the wrong content: the status alone must not make either side believe
    // that the file has arrived.
    service.tell("answer 200");
    customer::play("take " + quoted(folder / "taken note"));
    CHECK(customer::sees("file InProgress note.txt, cut"));
    customerSends("signed-out");
    CHECK(customer::sees("file InProgress signed-out, cut"));
    service.tell("back");
    isWhole("signed-out", "abc");
    CHECK(customer::sees("file Finished note.txt"));
    CHECK(hears("FileTransferFinished", note));
    CHECK(bytesOf(folder / "taken note") == "note.txt");

    // What is wrong with a file, and both sides read of it.
    const auto askFor = [&](const fs::path& file) {
        session.technician(
            R"(say 1 FileBrowserCommandPayload {"command_type":"RequestFile","command":{"path":")" +
            file.string() + "\"}}");
    };
    session.technician(
        R"(say 1 FileBrowserCommandPayload {"command_type":"RequestPermission","command":{}})");
    CHECK(customer::sees("question Files"));
    customer::play("allow");
    // First that the customer is asked, and then that it is granted.
    REQUIRE(Installation::waitFor([&] {
        const auto heard = service.output();
        constexpr char answer[] = "FileBrowserPermission";
        return heard.find(answer) != heard.rfind(answer);
    }));
    // Each case has the file's name, the problem both sides should read, and what brings it about.
    // The name is also used to find the event, so it must not occur in an earlier one.
    const struct {
        const char* name;
        const char* problem;
        std::function<void(const fs::path& file)> happen;
    } lost[] = {
        {"pipe", "unreadable",
         [&](const fs::path& file) {
             // Reading a pipe would block until somebody writes to it. It has to be refused
             // instead.
             runOnHost("mkfifo " + quoted(file));
             customer::play("send " + quoted(file));
         }},
        {"vanished", "unreadable",
         [&](const fs::path& file) {
             // While the session is on hold the file is offered but not sent, so it is gone before
             // its content is needed.
             session.technician("hold 1");
             customerSends(file.filename());
             fs::remove(file);
             session.technician("resume 1");
         }},
        {"rewritten", "changed",
         [&](const fs::path& file) {
             service.tell("late 2000");
             customerSends(file.filename(), bytes);
             CHECK(customer::sees("file InProgress rewritten"));
             std::this_thread::sleep_for(std::chrono::milliseconds(500));
             // Opened for reading and writing, the file is not truncated: three of the 5,000,000
             // bytes change and the size stays. The size alone would not reveal it.
             std::fstream(file, std::ios::in | std::ios::out) << "new";
             service.tell("back");
         }},
        {"asked-for", "unreadable", askFor},
    };
    for (const auto& [name, problem, happen] : lost) {
        happen(folder / name);
        CHECK(customer::sees(std::string("file Failed ") + name + ", " + problem));
        CHECK(hears("FileTransferCancelled", guidOf(name)));
    }
    // A log that has only grown is whole.
    service.tell("late 2000");
    std::ofstream(folder / "growing.log") << bytes;
    askFor(folder / "growing.log");
    CHECK(customer::sees("file InProgress growing.log"));
    // Four bytes are added while the file is on its way. The technician must get exactly the
    // 5,000,000 that were there at first.
    std::ofstream(folder / "growing.log", std::ios::app) << "more";
    service.tell("back");
    isWhole("growing.log", bytes);

    // What is wrong with a place, and the customer chooses another.
    const auto small = folder / "small", sealed = folder / "sealed";
    fs::create_directory(small);
    fs::create_directory(sealed);
    std::vector<std::pair<fs::path, std::string>> badPlaces{
        {"/no/such/folder", "not writable"},
        // The service could write there, and the customer can't.
        {session.client.folder() / "VeyradeskProcessChecker.exe", "not writable"}};
    if (geteuid() == 0) {
        // The 5,000,000 bytes don't fit into one megabyte, and the other file system can only be
        // read. Mounting needs root, so others skip these two places.
        runOnHost("mount -t tmpfs -o size=1m none " + quoted(small) + " && mount -t tmpfs -o ro none " +
                  quoted(sealed));
        badPlaces.insert(badPlaces.end(), {{small / "x", "no room"}, {sealed / "x", "not writable"}});
    }
    // Both are declared outside because the last file of the loop is still waiting afterwards and
    // is finally saved below.
    std::string name, guid;
    for (const auto& [place, problem] : badPlaces) {
        // The name comes from the folder above the place: "/no/such/folder" gives "for-such", and
        // small / "x" gives "for-small". Each place needs another, as names may come only once.
        name = "for-" + place.parent_path().filename().string();
        guid = technicianSends(name, bytes);
        customer::play("take " + quoted(place));
        CHECK(customer::sees("file New " + name + ", " + problem));
    }
    if (geteuid() == 0) runOnHost("umount " + quoted(small) + " " + quoted(sealed));
    // Another program saves there while the file comes. The line is cut, too, and the servers are away.
    service.tell("late 2000");
    customer::play("take " + quoted(folder / "third (1).bin"));
    CHECK(customer::sees("file InProgress " + name));
    // The name is taken while the transfer is running, so it has to be checked again at the end.
    // The "(1)" belongs to the chosen name; the new number is added after it.
    std::ofstream(folder / "third (1).bin") << "hers";
    // The cut comes first and the refusal right after it, so that attempts to connect again run
    // into the 503.
    service.tell("cut");
    service.tell("answer 503");
    CHECK(customer::sees("file InProgress " + name + ", cut"));
    service.tell("back");
    CHECK(customer::sees("file Finished " + name));
    CHECK(hears("FileTransferFinished", guid));
    CHECK(bytesOf(folder / "third (1).bin") == "hers");
    CHECK((bytesOf(folder / "third (1) (2).bin") == bytes));
    REQUIRE(
        Installation::waitFor([&] { return service.tell("customers").find("away") == std::string::npos; }));

    // One drive that hangs holds up nobody else's file, and its own can be cancelled.
    {
        const auto holder = holdUp(folder / "hanging");
        customer::play("send " + quoted(folder / "hanging"));
        CHECK(customer::sees("file InProgress hanging"));
        // The cancellation has to work although reading the file still hangs; the holder is killed
        // only at the end of the block.
        customer::play("cancel");
        CHECK(customer::sees("file Cancelled hanging"));
        customerSends("beside it");
        CHECK(customer::sees("file Finished beside it"));
        holder->signal(SIGKILL);
    }

    // Another user has put links there, to a file that only root may touch.
    if (geteuid() == 0) {
        constexpr uid_t stranger = 65534;
        const auto secret = session.client.machine().folder() / "secret";
        std::ofstream(secret) << "untouched";
        for (const char* const name : {"led", "misled"}) {
            std::filesystem::create_symlink(secret, folder / name);
            // The links have to belong to the stranger and not to root, and only root can give
            // them away.
            REQUIRE(lchown((folder / name).c_str(), stranger, stranger) == 0);
        }
        customer::play("send " + quoted(folder / "led"));
        CHECK(customer::sees("file Failed led"));
        technicianSends("harmless");
        customer::play("take " + quoted(folder / "misled"));
        CHECK(customer::sees("file Finished harmless"));
        // The saved file gets a new name beside the link instead of being written through it, and
        // the secret keeps its content.
        CHECK(bytesOf(folder / "misled (2)") == "harmless");
        CHECK(bytesOf(secret) == "untouched");
    }

    // The link is cut, and the processes are killed.
    service.tell("late 3000");
    customerSends("through", bytes);
    CHECK(customer::sees("file InProgress through"));
    service.tell("cut");
    isWhole("through", bytes);
    // The cut may have come after the file: what follows needs the link.
    REQUIRE(
        Installation::waitFor([&] { return service.tell("customers").find("away") == std::string::npos; }));
    service.tell("late 100000");
    customerSends("half", bytes);
    CHECK(customer::sees("file InProgress half"));
    // The servers are fast again before the kill, so the next process can finish what this one has
    // begun.
    service.tell("back");
    kill("VeyradeskService.exe");
    isWhole("half", bytes);
    session.technician("hold 1");
    customerSends("unheard", bytes);
    // The offer was made on hold, and the process that knew of it is gone before the session is
    // resumed. The next one has to find out about the file by itself.
    kill("VeyradeskService.exe");
    session.client.waitForProcess("VeyradeskService.exe");
    session.technician("resume 1");
    isWhole("unheard", bytes);
    kill("VeyradeskUi.exe");
    // The new windows must list files that were finished before they were opened.
    CHECK(customer::sees("file Finished half"));
    CHECK(customer::sees("file Finished through"));

    // What the customer clicks while it hangs is not lost with it.
    technicianSends("clicked", bytes);
    session.client.play("freeze VeyradeskService.exe");
    // The frozen service can't take this click. It is killed without having seen it, so the
    // windows have to pass it on to the next process.
    customer::play("take " + quoted(folder / "clicked twice"));
    kill("VeyradeskService.exe");
    CHECK(customer::sees("file Finished clicked"));
    service.tell("late 100000");
    customerSends("regretted", bytes);
    CHECK(customer::sees("file InProgress regretted"));
    session.client.play("freeze VeyradeskService.exe");
    customer::play("cancel");
    kill("VeyradeskService.exe");
    // Not before: the next process may have sent the whole file by then.
    CHECK(customer::sees("file Cancelled regretted"));
    service.tell("back");

    // While it receives a file. The service may have sent all of it by then, and tells so.
    const auto received = folder / "received";
    std::filesystem::create_directory(received);
    for (int i = 0; i < 4; ++i) {
        const auto name = "received-" + std::to_string(i);
        const auto guid = technicianSends(name, bytes);
        customer::play("take " + quoted(received / name));
        // The kill comes 0, 10, 20 and 30 milliseconds after the click, to hit different moments
        // of the transfer.
        std::this_thread::sleep_for(std::chrono::milliseconds(10 * i));
        kill("VeyradeskService.exe");
        CHECK(customer::sees("file Finished " + name));
        CHECK((bytesOf(received / name) == bytes));
        CHECK(hears("FileTransferFinished", guid));
        // After the first round one file, after the fourth four: the interrupted attempts have
        // left neither parts nor second copies.
        CHECK(std::distance(std::filesystem::directory_iterator(received), {}) == i + 1);
    }

    // A technician gets no logs before the customer's windows are linked again. A file from there tells.
    customerSends("reunited");
    isWhole("reunited", "abc");
    // A log from before this session, with a content that can be compared. The logs of the running
    // programs are only checked by name.
    std::ofstream(session.client.folder() / "appdata/Former.log") << bytes;
    session.technician("chat 1 /diag logupload");
    isWhole("Former.log", bytes);
    CHECK(customer::sees("file Finished VeyradeskService.log"));
    // Only the beginning of the name is given, as the rest is not fixed here.
    CHECK(customer::sees("file Finished VeyradeskLoggerProcess_"));
}

TEST_CASE("When the technician ends the session, the customer reads which file is lost, and then leaves") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    // Slow servers make sure that the file is still on its way when the session ends.
    session.technician("late 100000");
    const auto file = session.client.machine().folder() / "report.pdf";
    std::ofstream(file) << "abc";
    customer::play("send '" + file.string() + "'");
    CHECK(customer::sees("file InProgress report.pdf"));
    session.technician("end 1");
    CHECK(customer::sees("file Failed report.pdf"));
    CHECK(customer::sees("system SessionEnded"));
    const auto& client = session.client;
    // The windows stay open after the end, so that the customer can read what was lost. Only
    // closing them makes the process go, and it has fifteen seconds for that.
    customer::play("close");
    CHECK(Installation::waitFor([&] { return client.running("VeyradeskUi.exe").empty(); },
                                std::chrono::seconds(15)));
    CHECK(session.hasEnded());
}
