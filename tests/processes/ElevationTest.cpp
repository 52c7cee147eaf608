// A client without an administrator's rights gets them during the session, which goes on.

#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "application/AppHandlerExitCode.h"
#include "platform/system/ProcessTable.h"
#include "support/Browser.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/SecretSearch.h"
#include "support/SupportSession.h"

namespace fs = std::filesystem;

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto secret = "geheim";
// Windows runs what stands under this key once, when the user signs in the next time. A client
// that has become a service must have left nothing there.
constexpr auto runOnce = "registry HKCU/Software/Microsoft/Windows/CurrentVersion/RunOnce";

// In user mode, and somebody helps.
struct HelpedCustomer : SupportSession {
    // The kind is that of the customer's own user, "administrator" or "standard". It decides
    // whether the customer's consent is enough or somebody else's password is needed.
    explicit HelpedCustomer(const char* kind = "administrator")
        : SupportSession({}, nullptr, Way::Pin, Place::Download) {
        // A prompt now stays open until the test answers it. Tests that don't care about the
        // answer set this to "accept" later.
        client.play("set consent ask");
        const auto typed = client.machine().folder() / "typed";
        // The password goes into a file because the commands read it from their input. Some tests
        // use the same file again to answer a prompt.
        std::ofstream(typed) << secret << '\n';
        for (const std::string user : {"helper administrator", "other standard"}) {
            client.play("user " + user);
            // The name is the part before the space: "helper administrator" gives "helper". Both
            // users get the same password, so that only their kinds differ.
            client.play("password " + user.substr(0, user.find(' ')) + " < " + typed.string());
        }
        const auto user = client.play("get user");
        // The answer ends with a line break, which must not get into the next command. Only the
        // kind of the user who is already there changes.
        client.play("user " + user.substr(0, user.find('\n')) + ' ' + kind);
        REQUIRE(isListedAs("arrived"));
        technician("pick-up 1 Anna");
        REQUIRE(isListedAs("picked up"));
    }

    // Without a name the request relies on the prompt alone. Name and password are put into the
    // JSON as they are, so they must contain no quotation marks or backslashes.
    void ask(const std::string& user = {}, const std::string& password = {}) const {
        technician("command 1 ServiceModeRequest {\"username\":\"" + user + "\",\"password\":\"" + password +
                   "\"}");
    }

    // This waits for the prompt to appear. Where a test expects none, it looks at the output of
    // "consent" directly instead of waiting here in vain.
    bool isPrompted() const {
        return Installation::waitFor([&] { return contains(client.play("consent"), "May "); });
    }

    // The same talk, with one client, under the Windows service; and nothing else is left.
    void goesOnAsService() const {
        // The new mode has to be reported first: before that, what follows could still be true of
        // the old client.
        CHECK(says(R"("service_mode": true)"));
        CHECK(isListedAs("picked up by Anna, VM, PIN"));
        technician("chat 1 Now I can.");
        CHECK(customer::sees("chat Anna: Now I can."));
        CHECK(contains(client.play("services"), "running"));
        // This process may start a little after the service does, so it is waited for.
        CHECK(Installation::waitFor([&] { return client.running(processChecker).size() == 1; }));
        // Exactly one: the client that ran before the change must have ended.
        CHECK(client.running(service).size() == 1);
        CHECK_FALSE(contains(client.play(runOnce), "Veyradesk"));
    }
};

} // namespace

TEST_CASE("On the page the technician asks for rights, and the customer is asked") {
    const HelpedCustomer session;
    const Browser browser(1500, 1000);
    browser.open(session.backend.pageUrl());
    browser.click("[role=tab]", "Actions");
    // The answer to one question does not stand beside the next.
    const std::string isRefused =
        "document.querySelector('#computer').innerText.includes('It was not installed.')";
    browser.click("#computer button", "Install it");
    REQUIRE(customer::sees("question UnattendedAccess"));
    customer::play("decline");
    browser.waitFor(isRefused);
    // Nobody is asked the same again at once.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    browser.click("#computer button", "Install it");
    // The old answer has to disappear when the question is asked again; otherwise the last wait
    // below would be satisfied by the first refusal.
    browser.waitFor('!' + isRefused);
    REQUIRE(Installation::waitFor(
        [] { return count(customer::play("look"), "question UnattendedAccess") == 2; }));
    customer::play("decline");
    browser.waitFor(isRefused);

    browser.click("#computer button", "Ask for them");
    browser.waitFor("document.querySelector('#computer').innerText.includes('The customer is being asked.')");
    // With PICTURE set to a file name, the page is saved as it looks while the prompt is open.
    if (const auto* picture = std::getenv("PICTURE")) browser.takePicture(picture);
    REQUIRE(session.isPrompted());
    session.client.play("consent accept");
    browser.waitFor("document.querySelector('#computer').innerText.includes('They are there.')");
    CHECK(browser.log() == "");
}

TEST_CASE("The customer lets the technician have an administrator's rights, and the talk goes on") {
    const HelpedCustomer session;
    // Written before the change and looked for again after it: the windows of the new client must
    // show the earlier talk too.
    session.technician("chat 1 Before.");
    REQUIRE(customer::sees("chat Anna: Before."));

    session.ask();
    REQUIRE(session.isPrompted());
    CHECK(session.says("WaitingForCustomerToAcceptUAC"));
    session.client.play("consent decline");
    CHECK(session.says(R"("customer_declined": 1)"));

    // The customer has five seconds for "Pause" and "End".
    const auto declined = std::chrono::steady_clock::now();
    session.ask();
    REQUIRE(session.isPrompted());
    CHECK(std::chrono::steady_clock::now() - declined > std::chrono::seconds(4));
    // A second prompt would be one too many.
    session.ask();
    // One answer has to serve both requests.
    session.client.play("consent accept");
    session.goesOnAsService();
    CHECK(customer::sees("chat Anna: Before."));
    // Once the client is a service, a further request gets an answer of its own and no prompt.
    session.ask();
    CHECK(session.says("AlreadyElevated"));
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
}

TEST_CASE("With an administrator's rights, nobody is let in whom the customer has refused before") {
    const HelpedCustomer session;
    // Carl is refused and Anna is allowed before the client changes. The new process has to know
    // both answers without asking the customer again.
    session.technician("ask 1 Carl");
    REQUIRE(customer::sees("question RemoteControl Carl"));
    customer::play("decline");
    // Longer than the rest from questions.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    session.technician("ask 1 Anna");
    REQUIRE(customer::sees("question RemoteControl Anna"));
    customer::play("allow");
    // While the customer is asked, the session is on hold.
    REQUIRE(session.isListedAs("picked up"));
    session.ask();
    REQUIRE(session.isPrompted());
    session.client.play("consent accept");
    session.goesOnAsService();
    // The customer has the windows for a moment before the technician does anything.
    std::this_thread::sleep_for(std::chrono::seconds(6));
    for (const std::string name : {"Anna", "Carl"}) {
        session.technician("hand-over 1 " + name);
        // Each address ends with the technician's name, so what the customer sees tells whose
        // permission has counted.
        session.technician("website 1 https://127.0.0.1/" + name);
    }
    CHECK(customer::sees("website https://127.0.0.1/Anna"));
    CHECK_FALSE(contains(customer::play("look"), "https://127.0.0.1/Carl"));
}

TEST_CASE("A standard user's computer needs an administrator, here or in the network") {
    const HelpedCustomer session("standard");
    const auto& client = session.client;
    // From here on the helper's name and password are accepted over the network only, until
    // "signs-in helper here" below changes that.
    client.play("signs-in helper network");

    session.ask();
    CHECK(session.says("AdministratorNeeded"));
    // An unusual password, so that finding it in the memory of the process can't be a coincidence.
    const SecretSearch wrong("Wr0ng~Password/1");
    session.ask("helper", wrong.secret());
    CHECK(session.says("WrongCredentials"));
    const auto process = client.waitForProcess(service);
    // The password may stay in memory for a moment while it is being tried, but after ten seconds
    // at the latest it must be gone.
    CHECK(Installation::waitFor([&] { return wrong.inMemoryOf(process).empty(); }, std::chrono::seconds(10)));
    // The wait above yields only true or false. This comparison prints what was found if it fails.
    CHECK(wrong.inMemoryOf(process) == "");
    // The password is right, but the user is a standard one. This must be reported differently
    // from a wrong password.
    session.ask("other", secret);
    CHECK(session.says("NotAnAdministrator"));

    // The way over the network ends at a prompt that asks again.
    session.ask("helper", secret);
    REQUIRE(session.isPrompted());
    CHECK(contains(client.play("consent"), "an administrator's name and password"));
    client.play("consent decline");
    CHECK(session.says(R"("customer_declined": 1)"));

    client.play("signs-in helper here");
    session.ask("helper", secret);
    REQUIRE(session.isPrompted());
    // Signed in here, the helper has already given the password to the technician's request, so
    // the prompt asks for consent alone.
    CHECK_FALSE(contains(client.play("consent"), "password"));
    client.play("consent accept");
    session.goesOnAsService();
}

TEST_CASE("Nothing that runs as the system lies where the helped user can change it") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    const HelpedCustomer session("standard");
    const auto& client = session.client;
    const auto profiles = client.machine().folder() / "users";
    // Looks for the users' folder in the list of files that a process has mapped. This includes
    // libraries, not just the program itself.
    const auto isHers = [&](const std::string& maps) { return contains(maps, profiles.string()); };
    constexpr uid_t helped = 1000;
    // The client replaces some of its files meanwhile.
    for (const auto& file : fs::recursive_directory_iterator(profiles))
        REQUIRE((lchown(file.path().c_str(), helped, helped) == 0 || errno == ENOENT));
    client.play("set consent accept");
    session.ask("helper", secret);
    session.goesOnAsService();

    // Whoever clicks again gets no second client.
    CHECK(client.waitForExit(client.start(service, {"-regsvc"})) ==
          static_cast<unsigned>(common::AppHandlerExitCode::ProcessIsAlreadyRunning));
    // She puts her own in the place of all that could be run or loaded.
    const auto ran = client.machine().folder() / "ran";
    for (const auto& file : fs::directory_iterator(client.folder())) {
        const auto kind = file.path().extension();
        if (kind != ".exe" && kind != ".so" && kind != ".dll") continue;
        // Removing comes first: a running program keeps its old file, while Linux refuses to write
        // into it. The script is then a new file under the old name.
        fs::remove(file);
        std::ofstream(file.path()) << "#!/bin/sh\ntouch '" << ran.string() << "'\n";
        fs::permissions(file, fs::perms::all);
    }
    const auto checker = client.waitForProcess(processChecker);
    // Catch runs the test case twice, once for each value: first without a restart and then with
    // one, when everything is started anew from disk.
    if (GENERATE(false, true)) {
        client.play("restart");
        // The id noted before the restart makes this wait for the new process instead of finding
        // the old one.
        client.waitForProcess(processChecker, checker);
    }
    session.goesOnAsService();
    for (const auto& process : platform::runningProcesses()) {
        INFO(process.executable);
        // Linux still lists a removed file with its former path, so a process that was started
        // from her folder is found even though its file has been replaced.
        CHECK_FALSE(isHers(contentsOf("/proc/" + std::to_string(process.id) + "/maps")));
    }
    CHECK_FALSE(fs::exists(ran));
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    const auto programs = client.machine().folder() / "Program Files/Veyradesk Remote Support Sessions";
    CHECK(Installation::waitFor([&] { return fs::is_empty(programs); }));
}

TEST_CASE("An administrator who helps runs nothing that the helped user has put there") {
    const HelpedCustomer session("standard");
    const auto& client = session.client;
    const auto ran = client.machine().folder() / "ran";
    for (const std::string name : {"VeyradeskCrashHandler.exe", "VeyradeskUi.exe"}) {
        fs::remove(client.folder() / name);
        std::ofstream(client.folder() / name)
            << "#!/bin/sh\necho \"$MACHINE_TOKEN\" >> '" << ran.string() << "'\n";
        fs::permissions(client.folder() / name, fs::perms::all);
    }
    std::ofstream(client.folder() / "pc.json") << R"({"regsvc":"0","starterpid":"1"})";
    client.play("set consent accept");
    session.ask("helper", secret);
    CHECK(session.says("ElevationFailed"));
    CHECK_FALSE(contains(contentsOf(ran), "elevated"));
}

TEST_CASE("A user who leads the session's folder elsewhere has the system touch nothing there") {
    const HelpedCustomer session("standard");
    const auto& client = session.client;
    client.play("set consent accept");
    session.ask("helper", secret);
    session.goesOnAsService();

    const auto base = client.folder().lexically_normal().parent_path();
    const auto others = client.machine().folder() / "users/other/Documents";
    // The folder in the other user's documents has the same name as the session's. Once the parent
    // is replaced by a link, the session's old path leads there.
    const auto folder = others / client.folder().filename(), letter = folder / "appdata/letter.txt";
    fs::create_directories(letter.parent_path());
    std::ofstream(letter) << "Dear Carl";
    std::ofstream(folder / service) << "program";
    // The real folder has to move away first, so that the link can take its name.
    fs::rename(base, base.string() + " of before");
    fs::create_directory_symlink(others, base);
    const auto main = client.waitForProcess(service);
    // The process that replaces the killed one starts when the link is already there, and so has
    // to cope with it from the beginning.
    kill(static_cast<pid_t>(main), SIGKILL);
    client.waitForProcess(service, main);
    session.technician("chat 1 Still here?");
    REQUIRE(customer::sees("chat Anna: Still here?"));
    // The two are "appdata" and the program written above. A third entry would be something the
    // client has put there.
    CHECK(std::distance(fs::directory_iterator(folder), {}) == 2);
    session.technician("end 1");
    CHECK(session.hasEnded());
    // Waits until the journal names the folder. Looking at the other user's files any earlier
    // would prove nothing about the clean-up.
    REQUIRE(Installation::waitFor(
        [&] { return contains(client.play("journal"), client.folder().filename().string()); }));
    CHECK(contentsOf(letter) == "Dear Carl");
    CHECK(fs::exists(folder / service));
}

TEST_CASE("An administrator's name and password start the client, and make it a session's service alone") {
    const HelpedCustomer session("standard");
    const auto& client = session.client;
    const auto typed = (client.machine().folder() / "typed").string();
    // The programs are hers: an agent's service would run them as the system for good.
    const auto main = std::to_string(client.waitForProcess(service));
    // Here the program is started by hand with a service's arguments, and not by the session on a
    // technician's request.
    const auto launcher =
        client.start(processChecker, {"-regsvc", "-starterpid", main, "-ApplicationType", "4"});
    REQUIRE(session.isPrompted());
    client.play("consent accept helper < " + typed);
    // Even with the right password this has to fail and leave no service behind.
    CHECK(client.waitForExit(launcher) != 0);
    CHECK_FALSE(contains(client.play("services"), "Veyradesk"));

    const auto ran = client.machine().folder() / "ran";
    fs::remove(client.folder() / service);
    std::ofstream(client.folder() / service) << "#!/bin/sh\ntouch '" << ran.string() << "'\n";
    fs::permissions(client.folder() / service, fs::perms::all);
    client.play("set consent accept");
    session.ask("helper", secret);
    // It fails, but not because of the customer, so no refusal may be counted.
    CHECK(session.says(R"("customer_declined": 0)"));
    CHECK_FALSE(fs::exists(ran));
}

TEST_CASE("A session with more rights goes on after a restart, whoever has removed its first folder") {
    const HelpedCustomer session;
    const auto& client = session.client;
    client.play("set consent accept");
    session.ask();
    session.goesOnAsService();
    // Nothing runs any more when the folder is removed, so the restart can't rely on a file that
    // is still open. What it needs has to be elsewhere.
    client.play("shut-down");
    fs::remove_all(client.folder());
    client.play("restart");
    session.goesOnAsService();
    session.technician("end 1");
    CHECK(session.hasEnded());
    const auto programs = client.machine().folder() / "Program Files/Veyradesk Remote Support Sessions";
    CHECK(Installation::waitFor([&] { return fs::is_empty(programs); }));
}

TEST_CASE("Nobody finds an administrator's password by trying them all") {
    const HelpedCustomer session("standard");
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(6);
    while (std::chrono::steady_clock::now() < end) {
        session.ask("helper", "guess");
        // Each is written to the log, which has an end.
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    const auto log = session.client.log(service);
    int guesses = 0;
    for (auto at = log.find("wrong credentials"); at != log.npos; at = log.find("wrong credentials", at + 1))
        ++guesses;
    // At least one, or the upper limit would also hold if no password were tried at all.
    CHECK(guesses >= 1);
    CHECK(guesses <= 4);
}

TEST_CASE("A password that has waited for its turn asks nobody who has said no meanwhile") {
    const HelpedCustomer session("standard");
    // Each waits longer than the one before.
    for (int i = 0; i < 3; ++i) {
        session.ask("helper", "guess" + std::to_string(i));
        REQUIRE(Installation::waitFor(
            [&] { return count(session.client.log(service), "wrong credentials") > i; }));
    }
    session.ask("helper", secret);
    // The right password is still waiting here. Pausing counts as a refusal, so its turn must end
    // without a prompt.
    customer::play("pause");
    std::this_thread::sleep_for(std::chrono::seconds(6));
    // Looks once, after the wait is over. isPrompted would keep waiting for something that should
    // not come.
    CHECK(session.client.play("consent").find("May ") == std::string::npos);
    CHECK(session.says(R"("customer_declined": 1)"));
}

TEST_CASE("A prompt that gives no rights fails, and is not asked again until the technician does") {
    const HelpedCustomer session("standard");
    const auto& client = session.client;
    client.play("set consent accept");
    client.play("signs-in helper network");
    session.ask("helper", secret);
    // The prompt was accepted but gave no rights. That is a failure and not a refusal, so none is
    // counted.
    CHECK(session.says(R"("customer_declined": 0)"));
    CHECK(client.running(processChecker).size() == 1);

    // Now the administrator comes to the customer's computer and answers it.
    client.play("set consent ask");
    session.ask("helper", secret);
    REQUIRE(session.isPrompted());
    // This time name and password are typed into the prompt itself, which works although the
    // helper's sign-in counts only over the network.
    client.play("consent accept helper < " + (client.machine().folder() / "typed").string());
    session.goesOnAsService();
}

TEST_CASE("Whatever happens while the prompt is open, one client keeps the session") {
    // Catch runs the test case from the top for each section, so each has a session and an open
    // prompt of its own.
    const HelpedCustomer session;
    // Noted before anything happens, to be able to kill exactly this process and to recognise its
    // successor.
    const auto main = session.client.waitForProcess(service);
    session.ask();
    REQUIRE(session.isPrompted());
    SECTION("the session is on hold") {
        session.technician("hold 1");
        session.client.play("consent accept");
        // The change has to be complete while the session is still on hold; only then is it
        // resumed.
        CHECK(session.says(R"("service_mode": true)"));
        session.technician("resume 1");
        session.goesOnAsService();
    }
    SECTION("the main process is killed") {
        kill(static_cast<pid_t>(main), SIGKILL);
        // The prompt outlives the process that asked for it. Accepting it now must not start a
        // service, because the successor already keeps the session.
        session.client.play("consent accept");
        session.client.waitForProcess(service, main);
        session.technician("chat 1 Still here?");
        CHECK(customer::sees("chat Anna: Still here?"));
        CHECK_FALSE(contains(session.client.play("services"), "running"));
    }
    SECTION("the main process dies when the service already waits for its end") {
        // A stopped process can't end by itself, so the service has to wait for it. SIGKILL works
        // on a stopped process too, and its death then comes during that wait.
        kill(static_cast<pid_t>(main), SIGSTOP);
        session.client.play("consent accept");
        REQUIRE(Installation::waitFor([&] { return contains(session.client.play("services"), "running"); }));
        kill(static_cast<pid_t>(main), SIGKILL);
        session.goesOnAsService();
        session.technician("end 1");
        CHECK(session.hasEnded());
        CHECK(session.isRemoved());
    }
}

TEST_CASE("Who has told the client a proxy's password need not tell it again when it gets more rights") {
    // Declared before the session, which gets its address, so that the proxy is also destroyed
    // after it.
    const auto proxy = startSquid("basic");
    const SupportSession session({}, &proxy);
    REQUIRE(customer::sees("question ProxyPassword"));
    customer::play("password anna geheim");
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    REQUIRE(session.isListedAs("picked up"));
    // The request is sent without HelpedCustomer, whose constructor offers no way to pass a proxy.
    session.technician(R"(command 1 ServiceModeRequest {"username":"","password":""})");
    // Nobody answers another question.
    CHECK(session.says(R"("service_mode": true)"));
    CHECK(session.isListedAs("picked up by Anna, VM, PIN"));
}

TEST_CASE("Unattended access and more rights for the client come one after the other, and neither is lost") {
    const HelpedCustomer session;
    const auto& client = session.client;
    session.ask();
    REQUIRE(session.isPrompted());
    session.technician("install-agent 1");
    // While the prompt is open the installation fails at once, without a question to the customer.
    CHECK(session.says(R"("status": "Failed")"));
    CHECK_FALSE(contains(customer::play("look"), "question UnattendedAccess"));
    client.play("consent decline");
    REQUIRE(session.says(R"("customer_declined": 1)"));

    session.technician("install-agent 1");
    REQUIRE(customer::sees("question UnattendedAccess"));
    // The installer has no settings yet when the technician wants more.
    session.technician("late 8000");
    customer::play("allow");
    REQUIRE(session.isPrompted());
    client.play("consent accept");
    // Longer than the rest from prompts.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    session.ask();
    // The request is turned down because of the installation, so it must neither count as the
    // customer's refusal nor open a prompt.
    CHECK(session.says(R"("customer_declined": 0)"));
    CHECK_FALSE(contains(client.play("consent"), "May "));
    CHECK(session.says(R"("status": "Installed")"));
    CHECK(Installation::waitFor([&] { return contains(session.backend.tell("devices"), "Windows 10"); }));
    session.technician("late 0");
    // The same request works once the installation is over: the earlier one has left nothing
    // behind that blocks it.
    session.ask();
    REQUIRE(session.isPrompted());
    client.play("consent accept");
    CHECK(session.says(R"("service_mode": true)"));
}
