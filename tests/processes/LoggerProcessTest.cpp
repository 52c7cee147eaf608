#include <algorithm>
#include <catch2/catch.hpp>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <map>
#include <numeric>
#include <set>
#include <thread>

#include "deployment/Settings.h"
#include "network/RawServer.h"
#include "network/proxy/ProxyPasswords.h"
#include "platform/system/Launch.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/Installation.h"
#include "support/StandIn.h"
#include "support/UserProxy.h"
#include "system/CredentialStorage.h"

namespace fs = std::filesystem;
using namespace std::string_literals;

namespace {

constexpr auto program = "VeyradeskLoggerProcess.exe";
// Compared with the log word for word, so a change of that message has to be made here too.
constexpr auto owned = "Identified owner process local socket. Owner Process: Service";

// An installation whose logger process reports to the monitoring server.
class LoggerTest {
public:
    // Only the host can be chosen; the port is the server's own, taken with its colon from the end
    // of the URL, such as ":4711". The settings have to be written before start(), which launches
    // the process that reads them.
    explicit LoggerTest(const std::string& host = "127.0.0.1") {
        fs::copy_file(built("tests/TelemetrySender"), client.folder() / "TelemetrySender");
        fs::create_directory(cache);
        trustAuthority();
        const auto port = server.url().substr(server.url().rfind(':'));
        client.writeOwn(R"("MonitoringUrl":"https://)" + host + port + R"(","MonitoringApiKey":")" +
                        deployment::monitoringApiKey +
                        R"(","SessionType":"Attended","SessionId":"session-1")");
        start();
    }

    void start() {
        // The log outlives the process, so an earlier start has left the same line in it. Only one
        // line more than before shows that this start is ready.
        const auto before = timesListening();
        logger = client.start(program, {"-SessionType", "Attended", "-HostId", "host-1", "-LogLevel", "1"});
        REQUIRE(Installation::waitFor([&] { return timesListening() > before; }));
    }
    // The process reports that many events more and ends.
    void report(const std::string& application, int count) {
        // A reference, so that the numbers go on where the last call stopped: after 12 events, a
        // call for 13 sends 12 to 24 and leaves 25 here.
        auto& first = reported[application];
        const auto program = "'" + (client.folder() / "TelemetrySender").string() + "' ";
        const auto numbers = ' ' + std::to_string(first) + ' ' + std::to_string(count);
        // Returns when the sender has ended; an exit code other than 0 stops the test.
        REQUIRE(std::system((program + application + numbers + " > /dev/null").c_str()) == 0);
        first += count;
    }
    // A main process that has reported three events, and stays.
    unsigned startOwner() const {
        // These three events are not entered in reported, so haveAllArrived() says nothing about
        // them; tests ask arrived("Service") instead.
        const auto owner = client.start("TelemetrySender", {"Service", "0", "3", "stay"});
        REQUIRE(waitForOwnLog(owned));
        // Whoever kills it earlier kills the last ones too.
        REQUIRE(Installation::waitFor([&] {
            return contentsOf(cache / "CachedEvents.log").find(R"("number":2)") != std::string::npos;
        }));
        return owner;
    }
    std::optional<unsigned> end() {
        // Asks for an orderly end, in which the process can still send or store what it holds. If
        // it takes longer than ten seconds, the result doesn't equal 0u and the check fails.
        kill(static_cast<pid_t>(logger), SIGTERM);
        return client.waitForExit(logger, std::chrono::seconds(10));
    }
    void crash() {
        // SIGKILL can't be handled, so only what is already on the disk survives. Waiting for the
        // exit keeps the next start from meeting a process that is still dying.
        kill(static_cast<pid_t>(logger), SIGKILL);
        client.waitForExit(logger);
    }

    // The numbers of the events that have arrived from an application, in their order.
    std::vector<int> arrived(const std::string& application) const {
        std::vector<int> numbers;
        for (const auto& event : server.events()) {
            const auto number = event.find(R"("number":)");
            if (event.find(R"("app":")" + application + '"') == std::string::npos) continue;
            // Skips the nine characters of "number": with its quotes and colon; atoi then stops at
            // the first character that is no digit.
            numbers.push_back(std::atoi(event.c_str() + number + 9));
        }
        return numbers;
    }
    // Each of them once, in order, and nothing else.
    bool haveAllArrived() const {
        // For three events reported, the numbers must be exactly 0, 1, 2. Applications that were
        // never reported are not looked at, and with nothing reported the answer is true.
        return std::all_of(reported.begin(), reported.end(), [&](const auto& sender) {
            std::vector<int> numbers(sender.second);
            std::iota(numbers.begin(), numbers.end(), 0);
            return arrived(sender.first) == numbers;
        });
    }
    std::vector<fs::path> cacheFiles() const {
        std::vector<fs::path> files;
        for (const auto& file : fs::directory_iterator(cache)) {
            // Only names that begin with CachedLogs count, so CachedEvents.log in the same folder
            // is left out.
            if (file.path().filename().string().rfind("CachedLogs", 0) == 0) files.push_back(file.path());
        }
        // A directory is listed in no particular order.
        std::sort(files.begin(), files.end());
        return files;
    }
    std::string ownLog() const {
        std::string text;
        std::error_code missing;
        // With the error code, a folder that doesn't exist yet gives an empty text instead of an
        // exception; start() needs that the first time.
        for (const auto& file : fs::directory_iterator(logs, missing)) text += contentsOf(file.path());
        return text;
    }
    bool waitForOwnLog(const std::string& text) const {
        return Installation::waitFor([&] { return ownLog().find(text) != std::string::npos; });
    }

    int timesLogged(const std::string& text) const {
        const auto log = ownLog();
        int count = 0;
        for (auto at = log.find(text); at != log.npos; at = log.find(text, at + 1)) ++count;
        return count;
    }
    // The first letter is left out so that "Socket" and "socket" both match.
    int timesListening() const { return timesLogged("ocket server is listening"); }

    const Installation client;
    // Members are initialised in the order of their declaration, so client has to stand before
    // cache, and cache before logs.
    const fs::path cache = client.folder() / "service", logs = cache / "logs";
    const StandIn server;
    unsigned logger = 0;
    std::map<std::string, int> reported;
};

// As another process does it when the customer has entered it.
void storePassword(std::uint16_t proxyPort, const std::string& password) {
    common::credentialstorage::CredentialStorage storage;
    // The password is stored under the proxy's address, which must be the one that the test gives
    // to setUserProxy.
    network::ProxyPasswords(&storage).enter("127.0.0.1:" + std::to_string(proxyPort), {"anna", password});
}

} // namespace

TEST_CASE("Events of several processes arrive in their order and in their own words") {
    LoggerTest test;
    for (int round = 0; round < 3; ++round) {
        for (const auto* application : {"ProcessChecker", "Updater"}) test.report(application, 7);
    }
    // Three rounds of seven events from two applications make 42: eight batches of five, and two
    // events that stay behind until the process ends.
    CHECK(Installation::waitFor([&] { return test.server.batches().size() == 8; }));
    CHECK(test.server.events().size() == 40);
    // The last two have waited for more.
    CHECK(test.end() == 0u);
    CHECK(test.haveAllArrived());

    const auto event = test.server.events().front();
    // The largest unsigned number of 64 bits must come through digit by digit; on a way through a
    // double it would be rounded.
    CHECK(event.find(R"("large":18446744073709551615,"message":"again","number":0})") != std::string::npos);
    CHECK(event.find(R"("message":"tag=test-event)") != std::string::npos);
    const auto batch = test.server.batches().front();
    CHECK(batch.find(R"("component":"Attended","computerId":"host-1","sessionId":"session-1","events":[{)") !=
          std::string::npos);
    CHECK(test.ownLog().find(deployment::monitoringApiKey) == std::string::npos);
}

TEST_CASE("Nothing is lost while the server can't take it") {
    const auto* const failure =
        GENERATE("refuse", "answer 403", "answer 503", "answer 302", "answer 200", "silent");
    CAPTURE(failure);
    LoggerTest test;
    test.server.tell(failure);
    test.report("ProcessChecker", 12);
    REQUIRE(test.waitForOwnLog("Failed to send request"));
    // Together with the first 12 these are 25, five full batches, so everything can arrive without
    // the process having to end.
    test.report("ProcessChecker", 13);
    test.server.tell("back");
    CHECK(Installation::waitFor([&] { return test.haveAllArrived(); }));
    CHECK(Installation::waitFor([&] { return test.cacheFiles().empty(); }));
}

TEST_CASE("Events pass a proxy that asks for a password") {
    const auto proxy = startSquid("basic");
    // A name that only the proxy knows.
    LoggerTest test("service.test");
    // The process is already running here, so it has to notice the proxy, and later the right
    // password, without a restart.
    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    // Runs once with no password stored and once with a wrong one; both must end in the same error
    // before the right one helps.
    if (GENERATE(false, true)) storePassword(proxy.port(), "falsch");
    test.report("ProcessChecker", 5);
    REQUIRE(test.waitForOwnLog("ProxyAuthenticationRequiredError"));
    storePassword(proxy.port(), "geheim");
    CHECK(Installation::waitFor([&] { return test.haveAllArrived(); }));
    CHECK(test.ownLog().find("geheim") == std::string::npos);
}

TEST_CASE("A password that a proxy refuses is given to it once") {
    // Counted in the proxy's handler while the test reads it, hence atomic. It is declared before
    // the proxy so that it outlives it.
    std::atomic<int> logins = 0;
    const RawServer proxy([&](RawServer::Socket& socket) {
        while (true) {
            if (RawServer::readHead(socket).find("Proxy-Authorization") != std::string::npos) ++logins;
            // The empty body has its length stated, so the client can send its next request over
            // the same connection.
            RawServer::say(socket,
                           "HTTP/1.1 407 Who are you?\r\nProxy-Authenticate: Basic realm=\"test\"\r\n"
                           "Content-Length: 0\r\n\r\n");
        }
    });
    LoggerTest test("service.test");
    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    storePassword(proxy.port(), "falsch");
    test.report("ProcessChecker", 5);
    // Three failures show that the process goes on trying; one login among them shows that it does
    // so without offering the refused password again.
    CHECK(Installation::waitFor([&] { return test.timesLogged("Failed to send request") == 3; }));
    CHECK(logins == 1);
}

TEST_CASE("A batch that the server calls bad is given up, and the next ones arrive") {
    LoggerTest test;
    test.server.tell("answer 400");
    test.report("ProcessChecker", 5);
    // If the server came back before this line was logged, it might still get the batch that is to
    // be given up.
    REQUIRE(test.waitForOwnLog("Bad request was sent"));
    test.server.tell("back");
    test.report("Updater", 5);
    CHECK(Installation::waitFor([&] { return test.arrived("Updater").size() == 5; }));
    CHECK(test.arrived("ProcessChecker").empty());
    // The server has the batch before the client knows it.
    CHECK(Installation::waitFor([&] { return test.cacheFiles().empty(); }));
}

TEST_CASE("What has not been sent goes out at the next start") {
    LoggerTest test;
    test.server.tell("refuse");
    test.report("ProcessChecker", 13);
    REQUIRE(test.waitForOwnLog("Failed to send request"));

    // Catch runs the whole test once for each section, with the same steps before and after it.
    SECTION("after an orderly end") {
        REQUIRE(test.end() == 0u);
        // 13 events make batches of 5, 5 and 3, each in a file of its own.
        CHECK(test.cacheFiles().size() == 3);
    }
    SECTION("after a crash") {
        test.crash();
    }
    test.server.tell("back");
    test.start();
    test.report("ProcessChecker", 4);
    REQUIRE(test.end() == 0u);
    CHECK(test.haveAllArrived());
    CHECK(test.cacheFiles().empty());
}

TEST_CASE("Cache files of several batches are read in the order of their names") {
    LoggerTest test;
    test.crash();
    // A record is its length in four bytes, highest first, and then the text. The text has 62
    // bytes here, so the last of the four is enough; one of 256 or more would not fit.
    const auto record = [](int number) {
        const auto text =
            R"({"installationId":"i","events":[{"app":"Earlier","number":)" + std::to_string(number) + "}]}";
        return std::string{0, 0, 0, static_cast<char>(text.size())} + text;
    };
    // The later file is written first, so that only the names give the right order. Its second
    // record announces 256 bytes and breaks off after five, which must neither hold up the others
    // nor keep the file alive. The suffix s keeps the zero bytes in the string.
    std::ofstream(test.cache / "CachedLogs_20240102__00_00_00_000.log") << record(2) << "\0\0\1\0{\"cut"s;
    std::ofstream(test.cache / "CachedLogs_20240101__00_00_00_000.log") << record(0) << record(1);
    // Nothing went through report(), so the three events are entered by hand for haveAllArrived().
    test.reported["Earlier"] = 3;
    test.start();
    CHECK(Installation::waitFor([&] { return test.haveAllArrived(); }));
    CHECK(Installation::waitFor([&] { return test.cacheFiles().empty(); }));
}

TEST_CASE("A server that takes nothing fills no disk, however often the process starts") {
    LoggerTest test;
    test.crash();
    test.server.tell("answer 503");
    constexpr int size = 1'000'000, most = 9;
    // 18 files of about a megabyte each, twice as much as may remain.
    for (int number = 0; number < 2 * most; ++number) {
        const auto text = R"({"installationId":"i","events":[{"app":"Earlier","number":)" +
                          std::to_string(number) + R"(,"message":")" + std::string(size, '.') + "\"}]}";
        const auto length = static_cast<unsigned>(text.size());
        std::ofstream file(test.cache /
                           ("CachedLogs_20240101__00_00_00_0" + std::to_string(10 + number) + ".log"));
        for (const int shift : {24, 16, 8, 0}) file << static_cast<char>(length >> shift);
        file << text;
    }
    const auto cached = [&] {
        std::uintmax_t bytes = 0;
        for (const auto& file : test.cacheFiles()) bytes += fs::file_size(file);
        return bytes;
    };
    for (int start = 0; start < 3; ++start) {
        test.start();
        test.report("ProcessChecker", 10'000);
        REQUIRE(test.end() == 0u);
        CHECK(cached() < most * size);
        // The lower bound is 9 / 2 - 1 = 3 in whole numbers, so three megabytes: making room must
        // not throw nearly everything away.
        CHECK(cached() > (most / 2 - 1) * size);
    }
    test.server.tell("back");
    test.start();
    CHECK(Installation::waitFor([&] { return test.cacheFiles().empty(); }));
    // The newest.
    CHECK_FALSE(test.arrived("ProcessChecker").empty());
}

TEST_CASE("There is one logger process for an installation, and it ends with its owner") {
    LoggerTest test;
    const auto second = test.client.start(program);
    // The second process stays alive and waits, but doesn't listen. It must also end properly when
    // it is told to while waiting.
    REQUIRE(test.waitForOwnLog("Another instance is running, waiting for its end."));
    CHECK(test.timesListening() == 1);
    kill(static_cast<pid_t>(second), SIGTERM);
    CHECK(test.client.waitForExit(second, std::chrono::seconds(10)) == 0u);
    // A killed process leaves its socket behind, and the next one has to remove it before it can
    // listen.
    test.crash();
    test.start();
    CHECK(test.waitForOwnLog("Successfully removed used socket server"));

    const auto owner = test.startOwner();
    // Three events are less than a batch of five, so they are held back until the owner's death
    // makes the process send them and end.
    CHECK(test.server.events().empty());
    kill(static_cast<pid_t>(owner), SIGKILL);
    CHECK(test.client.waitForExit(test.logger) == 0u);
    CHECK(test.arrived("Service") == std::vector<int>{0, 1, 2});
}

TEST_CASE("The customer's windows don't own the system's logger process") {
    LoggerTest test;
    // The process from the constructor runs as the customer and has to make way for one that runs
    // as the system.
    REQUIRE(test.end() == 0u);
    const auto customer = platform::processIdentity();
    const auto system = platform::systemIdentity(customer.session);
    // The arguments are taken by value because the program's name is replaced by its full path.
    const auto start = [&](const platform::Identity& who, std::vector<std::wstring> arguments) {
        arguments.front() = test.client.folder().wstring() + L'/' + arguments.front();
        std::shared_ptr<platform::HostProcess> process;
        platform::launch({arguments, who}, process);
        return process;
    };
    const auto logger = start(system, {L"VeyradeskLoggerProcess.exe", L"-SessionType", L"Attended"});
    REQUIRE(Installation::waitFor([&] { return test.timesListening() == 2; }));
    // This sender runs as the customer and ends at once. If it became the owner, the logger
    // process would end with it and never accept the one below.
    REQUIRE(start(customer, {L"TelemetrySender", L"UI", L"0", L"3"})->wait(std::chrono::seconds(30)));
    const auto owner = start(system, {L"TelemetrySender", L"Service", L"0", L"3", L"stay"});
    CHECK(test.waitForOwnLog(owned));
    owner->terminate(0);
    CHECK(logger->wait(std::chrono::seconds(30)) == true);
}

TEST_CASE("A logger process takes over from one that is still at its last upload") {
    LoggerTest test;
    // The server doesn't answer, so the last upload hangs and the old process is still there when
    // the next one starts.
    test.server.tell("silent");
    const auto owner = test.startOwner();
    kill(static_cast<pid_t>(owner), SIGKILL);
    REQUIRE(test.waitForOwnLog("Owner process died, time to quit."));

    const auto next = test.client.start(program, {"-SessionType", "Attended", "-HostId", "host-1"});
    REQUIRE(test.waitForOwnLog("Another instance is running, waiting for its end."));
    test.server.tell("back");
    CHECK(test.client.waitForExit(test.logger) == 0u);
    // One line from each process: the next one listens only after the old one has ended.
    REQUIRE(Installation::waitFor([&] { return test.timesListening() == 2; }));
    CHECK(test.client.running(program) == std::vector{next});
    test.report("ProcessChecker", 4);
    // end() would signal the old process, whose id is still in logger.
    kill(static_cast<pid_t>(next), SIGTERM);
    CHECK(test.client.waitForExit(next) == 0u);
    CHECK(test.haveAllArrived());
    CHECK(test.arrived("Service") == std::vector<int>{0, 1, 2});
}

TEST_CASE("What a killed main process and the next one report arrives once each") {
    LoggerTest test;
    // The service is to start a logger process of its own, so the one from the constructor must be
    // gone.
    REQUIRE(test.end() == 0u);
    test.server.tell("silent");
    const auto start = [&] { return test.client.start("VeyradeskService.exe", {"-RegisteredProcess"}); };
    const auto first = start();
    REQUIRE(test.waitForOwnLog(owned));
    test.report("ProcessChecker", 3);
    kill(static_cast<pid_t>(first), SIGKILL);
    const auto second = start();
    REQUIRE(test.waitForOwnLog("Another instance is running, waiting for its end."));
    test.server.tell("back");
    // The log already holds this line for the first service, so only the second one shows that the
    // new service has its logger process.
    REQUIRE(Installation::waitFor([&] { return test.timesLogged(owned) == 2; }));
    CHECK(test.client.running(program).size() == 1);
    kill(static_cast<pid_t>(second), SIGTERM);
    CHECK(test.client.waitForExit(second) == 0u);
    CHECK(test.haveAllArrived());
    const auto events = test.server.events();
    // A set drops equal events, so the sizes differ as soon as one has arrived twice.
    CHECK(std::set<std::string>(events.begin(), events.end()).size() == events.size());
    const auto isStart = [](const auto& event) {
        return event.find("health-service-starting") != event.npos;
    };
    CHECK(std::count_if(events.begin(), events.end(), isStart) == 2);
}

TEST_CASE("A main process has its events collected to the last one, also when the logger process crashes") {
    LoggerTest test;
    REQUIRE(test.end() == 0u);
    const auto service = test.client.start("VeyradeskService.exe", {"-RegisteredProcess"});
    REQUIRE(test.waitForOwnLog(owned));
    const auto running = test.client.running(program);
    REQUIRE(running.size() == 1);
    // Counted before the kill; otherwise the new process might already be included and the wait
    // would never end well.
    const auto before = test.timesListening();
    kill(static_cast<pid_t>(running.front()), SIGKILL);
    REQUIRE(Installation::waitFor([&] { return test.timesListening() > before; }));
    test.report("ProcessChecker", 3);
    kill(static_cast<pid_t>(service), SIGTERM);
    CHECK(test.client.waitForExit(service) == 0u);
    // The service must not leave its logger process behind. The three events above don't fill a
    // batch, so they depend on this last upload.
    CHECK(test.client.running(program).empty());
    CHECK(test.haveAllArrived());
    CHECK_FALSE(test.arrived("Service").empty());
}

TEST_CASE("The updater's log is sent as events") {
    LoggerTest test;
    // Nine fields are needed: time, level, application, facility, tag, session, message, process
    // and thread. The first line has two more, which are ignored; the second has eight and is
    // dropped; the third has an empty tag, which is left out of the event.
    std::ofstream(test.cache / "UnattendedUpdater.csv")
        << "t;Info;Updater;f;tag-1;s;message \"one\";1;2;more;fields\r\n"
           "t;Info;Updater;f;tag-2;s;too short;1\r\n"
           "t;Info;Updater;f;;s;finished;1;2\r\n";
    CHECK(test.end() == 0u);
    CHECK(test.server.events() ==
          std::vector<std::string>{
              R"({"time":"t","processId":"1","threadId":"2","level":"Info","app":"Updater","facility":"f",)"
              R"("message":"message \"one\"","sessionId":"s","tag":"tag-1"})",
              R"({"time":"t","processId":"1","threadId":"2","level":"Info","app":"Updater","facility":"f",)"
              R"("message":"finished","sessionId":"s"})"});

    // Those that come later have nothing to add.
    test.start();
    // The count below stays at two, so a second run doesn't send the same lines again.
    CHECK(test.end() == 0u);
    CHECK(test.server.events().size() == 2);
}

// Longer than any batch would have lived on being sent every few seconds.
TEST_CASE("Two minutes in which the server forbids everything cost nothing", "[.long]") {
    LoggerTest test;
    test.server.tell("answer 403");
    test.report("ProcessChecker", 12);
    std::this_thread::sleep_for(std::chrono::minutes(2));
    test.report("ProcessChecker", 13);
    test.server.tell("back");
    CHECK(Installation::waitFor([&] { return test.haveAllArrived(); }, std::chrono::minutes(3)));
}

TEST_CASE("The logger process keeps five old files of its own log and one of at most a megabyte in use") {
    LoggerTest test;
    test.crash();
    const int size = GENERATE(1'048'575, 1'048'576);
    CAPTURE(size);
    // The log of the first start would otherwise count among the files whose number is checked.
    for (const auto& file : fs::directory_iterator(test.logs)) fs::remove(file.path());
    for (int age = 0; age < 7; ++age) {
        const auto file = test.logs / ("VeyradeskLoggerProcess_" + std::to_string(age) + ".log");
        std::ofstream(file) << std::string(age == 0 ? size : 1, '.');
        // The age is set by hand, since files written one after the other would have nearly the
        // same time: number 0 is an hour old, number 6 seven hours.
        fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(age + 1));
    }
    test.start();
    const auto newest = test.logs / "VeyradeskLoggerProcess_0.log";
    // One byte below the limit, the file is still used and grows beyond 1,048,576. At the limit it
    // is left alone and keeps exactly that size, so the left side is false, as is the right.
    CHECK((fs::file_size(newest) > 1'048'576) == (size == 1'048'575));
    // The border lies between numbers 4 and 5 for both sizes.
    CHECK(fs::exists(test.logs / "VeyradeskLoggerProcess_4.log"));
    CHECK_FALSE(fs::exists(test.logs / "VeyradeskLoggerProcess_5.log"));
}
