// A technician looks at what a customer's computer is doing: the real client, a real browser, and tools of
// the system that say what is right.

#include <sys/prctl.h>
#include <unistd.h>

#include <rapidjson/document.h>
#include <array>
#include <atomic>
#include <catch2/catch.hpp>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "platform/state/Sessions.h"
#include "support/ActAs.h"
#include "support/Browser.h"
#include "support/ForkedProcess.h"
#include "support/SupportSession.h"
#include "windows.h"

namespace {

namespace fs = std::filesystem;

std::string outputOf(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::string text;
    std::array<char, 4096> buffer;
    while (const auto size = fread(buffer.data(), 1, buffer.size(), pipe.get()))
        text.append(buffer.data(), size);
    return text;
}

// "57.6 GB"
double sizeFrom(const std::string& text) {
    double number = 0;
    char unit = 0;
    REQUIRE(std::sscanf(text.c_str(), "%lf %c", &number, &unit) == 2);
    return std::ldexp(number, 10 * static_cast<int>(std::string("BKMGT").find(unit)));
}

double numberFrom(const std::string& command) {
    const auto text = outputOf(command);
    INFO(command << " says: " << text);
    REQUIRE_FALSE(text.empty());
    return std::stod(text);
}

std::vector<std::string> linesFrom(const std::string& command) {
    std::istringstream text(outputOf(command));
    std::vector<std::string> lines;
    for (std::string line; std::getline(text, line);) lines.push_back(line);
    INFO(command);
    REQUIRE_FALSE(lines.empty());
    return lines;
}

void createService(const wchar_t* name) {
    const ActAs administrator({platform::consoleSession()->user->sid, 1, true});
    const auto manager = OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS);
    const auto service = CreateServiceW(manager, name, name, SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS,
                                        SERVICE_DEMAND_START, SERVICE_ERROR_NORMAL, L"/usr/bin/true", nullptr,
                                        nullptr, nullptr, nullptr, nullptr);
    CHECK(service);
    CloseServiceHandle(service);
    CloseServiceHandle(manager);
}

int beBusy(const char* name, int threads) {
    prctl(PR_SET_NAME, name);
    static volatile bool always = true;
    while (--threads > 0) {
        std::thread([] {
            while (always) continue;
        }).detach();
    }
    while (always) continue;
    return 0;
}

// The view of the computer on a technician's page.
class View {
public:
    explicit View(const SupportSession& session) : _session(session) {
        session.technician("pick-up 1");
        browser.open(session.backend.pageUrl());
        open();
    }

    void open() const {
        browser.click("[role=tab]", "Computer");
        browser.waitFor("document.querySelector('.facts').childElementCount > 0");
    }
    // Has the computer described anew.
    void reopen() const {
        browser.click("[role=tab]", "Chat");
        REQUIRE(_session.client.waitForLog("VeyradeskService.exe", "stop sending system info"));
        open();
    }
    std::string facts() const { return browser.text(".facts"); }
    // Whether the computer is said to have started between these moments, which are written in JavaScript.
    bool hasStarted(const std::string& earliest, const std::string& latest) const {
        return browser.waitFor(
                   "(() => { const facts = document.querySelector('.facts').innerText; for (let time = " +
                   earliest + "; time <= " + latest +
                   "; time += 1000) if (facts.includes(new Date(time).toLocaleString('de', "
                   "{dateStyle: 'medium', timeStyle: 'short'}))) return 'yes'; return 'no'; })()") ==
               "\"yes\"";
    }
    // Each item as "name | details".
    std::string list(const std::string& key) const {
        const auto element = "document.querySelector('#list-" + key + "')";
        browser.waitFor("(" + element + ".open = true)");
        const auto text = browser.waitFor(
            "[...document.querySelectorAll('#list-" + key +
            " dt')].map(name => `${name.innerText} | ${name.nextSibling.innerText}`).join('\\n')"
            " || ' '");
        rapidjson::Document document;
        return document.Parse(text.c_str()).GetString();
    }

    const Browser browser{1400, 1000};

private:
    const SupportSession& _session;
};

// A folder of this computer as a network drive, whose server can fall silent.
class Share {
public:
    Share() {
        fs::create_directories(_folder / "served");
        fs::create_directories(_folder / "mounted");
        // In the place of an SSH client, whose arguments don't matter.
        std::ofstream(_folder / "server")
            << "#!/bin/sh\necho $$ >" << (_folder / "id").string() << "\nexec /usr/lib/openssh/sftp-server\n";
        fs::permissions(_folder / "server", fs::perms::owner_all);
        _mount = std::make_unique<ForkedProcess>([this](const auto&) {
            const auto command = "ssh_command=" + (_folder / "server").string();
            const auto source = "127.0.0.1:" + (_folder / "served").string();
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execlp("sshfs", "sshfs", "-f", "-o", command.c_str(), source.c_str(), mountPoint().c_str(),
                   nullptr);
            return 1;
        });
        isMounted = Installation::waitFor(
            [this] { return std::system(("mountpoint -q " + mountPoint().string()).c_str()) == 0; },
            std::chrono::seconds(10));
    }
    ~Share() {
        // What is stopped would stay so, and keep the test's output open.
        if (_server > 0) kill(_server, SIGKILL);
        _mount.reset();
        [[maybe_unused]] const int result =
            std::system(("fusermount3 -uz " + mountPoint().string() + " 2>/dev/null").c_str());
        std::error_code ignored;
        fs::remove_all(_folder, ignored);
    }

    void fallSilent() {
        std::ifstream(_folder / "id") >> _server;
        REQUIRE(_server > 1);
        kill(_server, SIGSTOP);
    }
    fs::path mountPoint() const { return _folder / "mounted"; }

    bool isMounted = false;

private:
    const fs::path _folder = fs::temp_directory_path() / ("share-" + std::to_string(getpid()));
    std::unique_ptr<ForkedProcess> _mount;
    pid_t _server = 0;
};

} // namespace

TEST_CASE("A technician sees what the customer's computer is made of, as other tools do") {
    setenv("TZ", "Europe/Berlin", 1);
    setenv("LC_ALL", "de_DE.UTF-8", 1);
    const SupportSession session;
    const auto& client = session.client;
    REQUIRE(session.isListedAs("arrived"));
    const ForkedProcess window([](const auto&) {
        execlp("xterm", "xterm", "-T", "<img src=x onerror=alert(1)> Grüße", nullptr);
        return 1;
    });
    REQUIRE(Installation::waitFor([] { return !outputOf("wmctrl -l").empty(); }));
    const auto opened = std::time(nullptr);
    const View view(session);

    const auto facts = view.facts();
    INFO(facts);
    const auto hasFact = [&](const std::string& text) { return facts.find(text) != std::string::npos; };
    CHECK(hasFact(outputOf("lscpu | sed -n 's/^Model name: *//p' | tr -d '\n'")));
    CHECK(hasFact(outputOf("lscpu -p=core | grep -v '#' | sort -u | wc -l | tr -d '\n'") + " cores, " +
                  outputOf("nproc --all | tr -d '\n'") + " logical"));
    CHECK(hasFact("Deutschland, Mitteleuropäische Normalzeit"));
    for (const auto& address :
         linesFrom("ip -br -4 address | awk '$1 != \"lo\" {sub(\"/.*\", \"\", $3); print $3}'"))
        CHECK(hasFact(address));
    for (const auto& adapter : linesFrom("ip -br link | while read name state address rest; do"
                                         " if [ $name = lo -o -e /sys/class/net/$name/device ]; then"
                                         " echo $name $address; fi; done"))
        CHECK(hasFact(adapter));
    const auto start = "Date.parse('" + outputOf("uptime -s | tr -d '\n'") + "')";
    CHECK(view.hasStarted(start + " - 2000", start + " + 2000"));

    const auto every = [&](const std::string& key, const std::string& judge) {
        const auto list = view.list(key) + '\n';
        INFO(key << ": " << list.substr(0, 2000));
        for (const auto& line : linesFrom(judge)) {
            INFO(line);
            CHECK(list.find(line) != std::string::npos);
        }
    };
    every("runningApplications", "wmctrl -lpx | awk '/xterm/ {print $4 \" \302\267 \" $3}'");
    every("runningApplications", "wmctrl -l | grep -v 'N/A$' | cut -d' ' -f5-");
    every("devices", "lspci -mm | awk -F '\"' '{sub(/ \\[.*/, \"\", $2); print $4 \" \" $6 \" | \" $2}'");
    every("browsers", "echo /usr/bin/chromium");
    // The kernel's threads are one. What has come since then is not asked for.
    every("processes", "ps -e -o pid=,ppid=,etimes= | awk '$1 != 2 && $2 != 2 && systime() - $3 < " +
                           std::to_string(opened) + " {print \" | \" $1 \" \302\267 \"}'");

    // The size after a text, and then what follows.
    const auto checkSize = [](const std::string& list, const std::string& text, double right,
                              const std::string& next, double tolerance = 0.06) {
        INFO(text);
        const auto place = list.find(text);
        REQUIRE(place != std::string::npos);
        const auto rest = list.substr(place + text.size(), 200);
        INFO(rest);
        CHECK(sizeFrom(rest) == Approx(right).epsilon(tolerance));
        CHECK(rest.find(next) < 20);
    };
    // A page shows several blanks as one.
    const auto programs = '\n' + view.list("installedApplications");
    for (const auto& line :
         linesFrom("dpkg-query -W -f '${db:Status-Status} ${Package} | ${Version} \302\267 \t"
                   "${Installed-Size}\t${Maintainer}\n' | tr -s ' ' | sed -n 's/^installed //p'")) {
        const auto tab = line.find('\t'), last = line.rfind('\t');
        checkSize(programs, '\n' + line.substr(0, tab), 1024 * std::stod(line.substr(tab)),
                  " \302\267 " + line.substr(last + 1));
    }
    const auto terminal = std::to_string(window.id());
    checkSize(view.list("processes"), "xterm | " + terminal + " \302\267 ",
              1024 * numberFrom("ps -o rss= -p " + terminal), " in memory", 0.3);
    const auto drives = view.list("logicalDrives");
    // Others write to it meanwhile.
    checkSize(drives, outputOf("df --output=fstype / | tail -n 1 | tr -d '\n'") + " \302\267 ",
              numberFrom("df -B1 --output=avail / | tail -n 1"), " free", 0.3);
    checkSize(drives, " free of ", numberFrom("df -B1 --output=size / | tail -n 1"), "");
    CHECK(view.browser.log() == "");

    // A window with any title, and another system, in a domain.
    const ForkedProcess odd([](const auto&) {
        const auto title = "zwei\nZeilen \xff " + std::string(4000, 'x');
        execlp("xterm", "xterm", "-xrm", "*utf8Title: false", "-T", title.c_str(), nullptr);
        return 1;
    });
    REQUIRE(Installation::waitFor(
        [&] { return outputOf("wmctrl -lp").find(std::to_string(odd.id())) != std::string::npos; }));
    // A dialog is not an application of its own.
    outputOf("xprop -id $(xdotool search --name Gr) -f WM_TRANSIENT_FOR 32x -set WM_TRANSIENT_FOR "
             "$(xdotool search --name Zeilen)");
    client.play("set system-version 6.1.7601");
    client.play("set edition 1");
    client.play("set domain example.org");
    client.play("write HKLM/Software/Microsoft/Windows/CurrentVersion/Run Updater '\"/opt/updater\" /quiet'");
    client.play("write HKCU/Software/Clients/StartMenuInternet/Lynx/shell/open/command '' /usr/bin/lynx");
    createService(L"Backup");
    view.reopen();
    const auto changed = view.facts();
    INFO(changed);
    CHECK(changed.find("Windows 7 Ultimate Edition x86, 6.1 (Build 7601)") != std::string::npos);
    CHECK(changed.find("example.org\\") != std::string::npos);
    CHECK(changed.find("Administrators, Users, Domain Users") != std::string::npos);
    const auto windows = view.list("runningApplications");
    INFO(windows);
    CHECK(windows.find("Zeilen") != std::string::npos);
    CHECK(windows.find("onerror") == std::string::npos);
    CHECK(windows.find(std::string(4000, 'x')) != std::string::npos);
    // A system of 32 bits has one registry where others have two, and is asked for both.
    const auto starts = view.list("startupApplications");
    const std::string updater = "Updater | \"/opt/updater\" /quiet · at each start";
    CHECK(starts.find(updater) != std::string::npos);
    CHECK(starts.find(updater) != starts.rfind(updater));
    CHECK(view.list("browsers").find("Lynx | /usr/bin/lynx") != std::string::npos);
    CHECK(view.list("services").find("Backup | Backup · Stopped · DemandStart · OwnProcess") !=
          std::string::npos);

    // The client comes back by itself, and is asked again.
    const auto before = client.waitForProcess("VeyradeskService.exe");
    const auto restart = view.browser.waitFor("Date.now()");
    client.play("restart");
    client.waitForProcess("VeyradeskService.exe", before);
    CHECK(Installation::waitFor([&] { return view.hasStarted(restart, "Date.now()"); }));
}

TEST_CASE("A network drive that does not answer holds up neither the description nor the client's end") {
    Share share;
    if (!share.isMounted) {
        WARN("Nothing can be mounted here");
        return;
    }
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    const View view(session);
    const auto name = share.mountPoint().string() + "/ | ";
    const auto before = view.list("logicalDrives");
    INFO(before);
    CHECK(before.find(name + "remote · 127.0.0.1:") != std::string::npos);
    CHECK(before.find(name + "remote · does not answer") == std::string::npos);

    share.fallSilent();
    view.reopen();
    const auto after = view.list("logicalDrives");
    INFO(after);
    CHECK(after.find(name + "remote · does not answer") != std::string::npos);
    session.technician("end 1");
    CHECK(session.hasEnded());
}

TEST_CASE("A technician sees how busy the customer's computer is, while the view is open") {
    setenv("TZ", "America/New_York", 1);
    setenv("LC_ALL", "fr_CA.UTF-8", 1);
    // Its name is no text, and would be a program on a careless page.
    const ForkedProcess busy([](const auto&) { return beBusy("<img src=x>\n\xff", 2); });
    const auto id = std::to_string(busy.id());
    const SupportSession session;
    const auto& client = session.client;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1");
    const auto logged = [&](const std::string& text) {
        return client.waitForLog("VeyradeskService.exe", text);
    };
    const Browser browser(1400, 1000);
    browser.open(session.backend.pageUrl());
    browser.click("[role=tab]", "Computer");
    REQUIRE(logged("start sending system info"));

    const auto row = "[...document.querySelectorAll('.processes tr[data-pid=\"" + id + "\"] td')]";
    browser.waitFor(row + "[2].innerText.length > 0 && parseFloat(" + row + "[2].innerText) > 0");
    CHECK(browser.waitFor(row + "[0].textContent") == R"("<img src=x>\n")");
    CHECK(browser.waitFor("document.querySelectorAll('.processes img').length === 0") == "true");

    const auto near = [&](const std::string& shown, const std::string& judge, double tolerance) {
        // Both look at the same seconds, and never quite at the same moment.
        bool isNear = false;
        std::ostringstream seen;
        for (int attempt = 0; attempt < 5 && !isNear; ++attempt) {
            const auto right = numberFrom(judge);
            const auto value = std::stod(browser.waitFor(shown));
            seen << value << " for " << right << "; ";
            isNear = std::abs(value - right) <= tolerance * right;
        }
        INFO(judge << ": " << seen.str());
        CHECK(isNear);
    };
    near("parseFloat(" + row + "[2].innerText)",
         "LC_ALL=C top -b -d 1 -n 2 -p " + id + " | awk '$1 == " + id + " {load = $9} END {print load}'",
         0.15);
    near("parseFloat(document.querySelector('#processor-now').innerText)",
         "LC_ALL=C top -b -d 1 -n 2 | tr , ' ' | awk '/^%Cpu/ {for (i = 2; i < NF; ++i) {if ($(i + 1) == "
         "\"id\") "
         "idle = $i; if ($(i + 1) == \"wa\") disk = $i}} END {print 100 - idle - disk}'",
         0.2);
    near("+document.querySelector('.information').dataset.memory.split(' ')[0]",
         "free -b | awk '/^Mem/ {print $2}'", 0);
    near("+document.querySelector('.information').dataset.memory.split(' ')[1]",
         "free -b | awk '/^Mem/ {print $7}'", 0.05);
    CHECK(browser.text(".facts").find("Canada, heure normale de l’Est") != std::string::npos);

    // Over the same seconds. What goes over the loopback, as this session does, stays in the computer.
    const std::string received =
        "for device in /sys/class/net/*/device; do"
        " ip -s link show $(basename ${device%/device}) | grep -A1 RX: | tail -n 1;"
        " done | awk '{sum += $1} END {print sum}'";
    const std::string panel = "document.querySelector('.information')";
    browser.waitFor("(window.received = [], new MutationObserver(() => received.push(+" + panel +
                    ".dataset.traffic.split(' ')[0])).observe(" + panel +
                    ", {attributes: true, attributeFilter: ['data-traffic']}), true)");
    bool isNear = false;
    std::ostringstream seen;
    for (int attempt = 0; attempt < 5 && !isNear; ++attempt) {
        browser.waitFor("(received.length = 0, true)");
        browser.waitFor("received.length > 0");
        const auto before = numberFrom(received);
        browser.waitFor("received.length > 8");
        const auto right = numberFrom(received) - before;
        const auto sum =
            std::stod(browser.waitFor("`${received.slice(1, 9).reduce((a, b) => a + b)}`").substr(1));
        seen << sum << " for " << right << "; ";
        isNear = std::abs(sum - right) <= 0.2 * right + 200;
    }
    INFO(seen.str());
    CHECK(isNear);

    // What somebody points at stays in its place.
    browser.click(".processes tr[data-pid='" + id + "']");
    const auto isAbove = [&](const ForkedProcess& other) {
        return "(" + row +
               "[0].parentNode.compareDocumentPosition(document.querySelector('.processes tr[data-pid=\"" +
               std::to_string(other.id()) + "\"]')) === Node.DOCUMENT_POSITION_PRECEDING)";
    };
    const auto place = row + "[0].getBoundingClientRect().top";
    const auto before = browser.waitFor(place);
    const ForkedProcess busier([](const auto&) { return beBusy("busier", 4); });
    // Under its name: the page may have seen the process before it had that, and keeps both in their place.
    browser.waitFor(
        "parseFloat(document.querySelector('.processes tr[title=busier]').cells[2].innerText) > "
        "1.2 * parseFloat(" +
        row + "[2].innerText)");
    CHECK(browser.waitFor(place) == before);
    browser.click("#processor-now");
    CHECK_NOTHROW(browser.waitFor(isAbove(busier)));
    if (const char* picture = std::getenv("PICTURE")) browser.takePicture(picture);

    // It goes on by itself after a hold, and a new process is asked again.
    const auto goesOn = [&] {
        browser.waitFor("document.querySelector('#processor-now').textContent = 'old'");
        CHECK_NOTHROW(browser.waitFor("document.querySelector('#processor-now').textContent !== 'old'"));
    };
    session.technician("hold 1");
    session.technician("resume 1");
    goesOn();
    const auto first = client.waitForProcess("VeyradeskService.exe");
    kill(static_cast<pid_t>(first), SIGKILL);
    client.waitForProcess("VeyradeskService.exe", first);
    goesOn();
    // While the service doesn't say that it has received a set, the next ones are left out.
    browser.waitFor(
        "(window.sets = 0, new MutationObserver(() => ++sets).observe("
        "document.querySelector('#processor-now'), {childList: true}), true)");
    session.backend.tell("silent");
    CHECK(Installation::waitFor([&] {
        browser.waitFor("(window.sets = 0, true)");
        std::this_thread::sleep_for(std::chrono::seconds(5));
        return std::stoi(browser.waitFor("`${sets}`").substr(1)) == 0;
    }));
    session.backend.tell("back");
    goesOn();
    CHECK(browser.log() == "");

    // Closed during a hold, when clients don't listen.
    session.technician("hold 1");
    browser.click("[role=tab]", "Chat");
    session.technician("resume 1");
    REQUIRE(logged("stop sending system info"));

    // A page that has gone doesn't look either.
    const auto count = [&](const std::string& line) {
        const auto log = client.log("VeyradeskService.exe");
        int number = 0;
        for (auto at = log.find(line); at != std::string::npos; at = log.find(line, at + 1)) ++number;
        return number;
    };
    const auto starts = count("start sending system info");
    browser.click("[role=tab]", "Computer");
    REQUIRE(Installation::waitFor([&] { return count("start sending system info") > starts; }));
    const auto stops = count("stop sending system info");
    browser.open("about:blank");
    CHECK(Installation::waitFor([&] { return count("stop sending system info") > stops; }));
}
