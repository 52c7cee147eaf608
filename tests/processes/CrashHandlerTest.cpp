/*
 * Copies the running test program into a scratch installation, lets the copy crash in a chosen way
 * and checks what its crash handler leaves behind. The parent writes the kind of crash into
 * params.json; the hidden "crash" case reads it there, sets up the handler and calls the matching
 * function. Reports are read from the installation's report folder and, where a MonitoringServer
 * runs, compared with what arrived over TLS. Handlers are separate processes, so the tests poll
 * for their results instead of expecting them at once.
 */
#include <algorithm>
#include <atomic>
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <mutex>
#include <thread>

#include "common/Folders.h"
#include "common/params/JsonFileParams.h"
#include "platform/security/OpenSsl.h"
#include "platform/system/Identity.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/Installation.h"
#include "support/ServerProcess.h"
#include "system/CrashHandler.h"
#include "windows.h"

#include <openssl/ssl.h>

namespace fs = std::filesystem;

// What the crashing process does. Reports name these functions.

[[gnu::noinline, gnu::no_sanitize("undefined")]] void writeToNowhere() {
    // Volatile twice: the pointer has to be read at run time, so the compiler can't conclude that
    // it is null, and the write through it has to be carried out.
    volatile int* volatile nowhere = nullptr;
    *nowhere = 1;
}

[[gnu::noinline]] void callMissingFunction() {
    // Read at run time for the same reason; a call known to be null could be dropped or replaced.
    void (*volatile missing)() = nullptr;
    missing();
}

[[gnu::noinline]] void giveUp() {
    std::abort();
}

[[gnu::noinline]] int callItself(int depth) {
    // Adding this after the inner call keeps the recursion from becoming a loop, which would never
    // use up the stack. Depth starts at 0 and grows, so the stack ends long before the check for a
    // negative depth matters.
    volatile int more = depth;
    return depth < 0 ? depth : callItself(more + 1) + more;
}

[[gnu::noinline]] void crashBesides() {
    // The caller waits in join while the other thread crashes, so its own stack still holds this
    // function and can be found in the report.
    std::thread(writeToNowhere).join();
}

[[gnu::noinline]] void callItselfBesides() {
    std::thread(callItself, 0).join();
}

// The tag hides this case from a normal run. CrashingClient::start asks for it by name, in a
// folder that has a params.json.
TEST_CASE("crash", "[.]") {
    const common::JsonFileParams params(L"params.json", common::IParams::AccessLevel::ReadOnly);
    const auto folder = fs::current_path();
    // The map gives each attachment its name in the report and the file it is read from.
    SetupCrashHandler(params, "Service",
                      {{"params.json", folder / "params.json"}, {"Service.log", folder / "Service.log"}});
    // The relative names "ready" and "now" below depend on an unchanged current folder.
    CHECK(fs::current_path() == folder);
    const auto crash = params.getValue("Crash");
    if (crash == "write") writeToNowhere();
    if (crash == "call") callMissingFunction();
    if (crash == "abort") giveUp();
    if (crash == "recursion") callItself(0);
    if (crash == "thread") crashBesides();
    if (crash == "recursion besides") callItselfBesides();
    if (crash == "later") {
        // Tells the parent that the handler has been set up. The process then stays alive until
        // the parent creates "now", which leaves time to kill the handler or to watch uploads in
        // between.
        std::ofstream("ready");
        while (!fs::exists("now")) Sleep(5);
        writeToNowhere();
    }
}

namespace {

constexpr char handler[] = "VeyradeskCrashHandler.exe";

// Takes crash reports.
class MonitoringServer {
    // With what it is connected to.
    using Connection = std::unique_ptr<BIO, platform::openssl::Free<BIO_free_all>>;

public:
    // Port 0 lets the system choose a free port, so that tests don't collide.
    MonitoringServer() : _accepting(BIO_new_accept("127.0.0.1:0")) {
        // A client that does not trust the certificate is gone before it has heard all of it.
        std::signal(SIGPIPE, SIG_IGN);
        // The accepting BIO takes over this TLS layer and puts a copy of it on each connection.
        BIO_set_accept_bios(_accepting.get(), makeTls());
        // The first call only binds and listens; later ones wait for a client. It has to come
        // before the thread starts and before anybody asks for the port.
        REQUIRE(BIO_do_accept(_accepting.get()) == 1);
        _thread = std::thread([this] { serve(); });
    }
    // The serving thread is blocked while it waits for a client. The flag is set first, then a
    // last connection wakes the thread, which sees the flag and leaves its loop. Without that
    // connection the join could wait forever.
    ~MonitoringServer() {
        _isOver = true;
        const Connection last(BIO_new_connect(("127.0.0.1:" + port()).c_str()));
        BIO_do_connect(last.get());
        _thread.join();
    }

    std::string port() const { return BIO_get_accept_port(_accepting.get()); }

    // Hands out a copy, because the serving thread may append while a test still looks at the
    // result.
    std::vector<std::string> requests() const {
        const std::lock_guard lock(_mutex);
        return _requests;
    }

private:
    static BIO* makeTls() {
        const auto service = built("authority/service");
        SSL_CTX* const context = SSL_CTX_new(TLS_server_method());
        REQUIRE(SSL_CTX_use_certificate_chain_file(context, (service + ".crt").c_str()) == 1);
        REQUIRE(SSL_CTX_use_PrivateKey_file(context, (service + ".key").c_str(), SSL_FILETYPE_PEM) == 1);
        // The 0 chooses the server's side. The new BIO holds its own reference to the context, so
        // the one from here can be released.
        BIO* const tls = BIO_new_ssl(context, 0);
        SSL_CTX_free(context);
        return tls;
    }

    void serve() {
        // Clients are served one after the other. The flag is read after accepting, so the
        // destructor's connection isn't treated as a request.
        while (BIO_do_accept(_accepting.get()) == 1 && !_isOver) {
            const Connection connection(BIO_pop(_accepting.get()));
            auto request = read(connection.get());
            // Happens when a client leaves before its request is complete, for instance because it
            // rejects the certificate. Such attempts don't count as requests.
            if (request.empty()) continue;
            // Held until the answer has been written, so a test that sees a request knows that it
            // has been answered.
            const std::lock_guard lock(_mutex);
            _requests.push_back(std::move(request));
            BIO_puts(connection.get(), "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
        }
    }

    // Collects data until the header and the announced body are there, and returns nothing if the
    // connection ends earlier.
    static std::string read(BIO* connection) {
        std::string request;
        char buffer[4096];
        for (int size; (size = BIO_read(connection, buffer, sizeof(buffer))) > 0;) {
            request.append(buffer, static_cast<std::size_t>(size));
            const auto body = request.find("\r\n\r\n");
            const auto length = request.find("Content-Length: ");
            // "Content-Length: " has 16 characters and the blank line after the header 4. With the
            // header ending at 200 and a length of 50, the request is complete at 254 bytes.
            if (body != std::string::npos && length != std::string::npos &&
                request.size() >= body + 4 + std::stoul(request.substr(length + 16))) {
                return request;
            }
        }
        return {};
    }

    const Connection _accepting;
    // Written by the destroying thread and read by the serving one.
    std::atomic<bool> _isOver = false;
    mutable std::mutex _mutex;
    std::vector<std::string> _requests;
    std::thread _thread;
};

// The folder must exist, even where no report is expected, since iterating over a missing one
// throws. The order of the reports is not defined.
std::vector<std::string> reportsIn(const Installation& installation) {
    std::vector<std::string> reports;
    const auto folder = installation.folder() / "service" / "ServiceCrashReportDB" / "reports";
    for (const auto& file : fs::directory_iterator(folder)) reports.push_back(contentsOf(file));
    return reports;
}

// An installation with this test as one of its programs.
struct CrashingClient {
    explicit CrashingClient(const std::string& url) : url(url) {
        fs::copy_file("/proc/self/exe", installation.folder() / "Crashing.exe");
        std::ofstream(installation.folder() / "Service.log") << "the last lines";
    }

    // Writes params.json anew for each start, so one installation can crash in different ways. The
    // device token and the PIN are there to be found masked in the report.
    unsigned start(const std::string& crash) const {
        std::ofstream(installation.folder() / "params.json")
            << R"({"MonitoringUrl": ")" << url << R"(", "MonitoringToken": "token+1", "SessionId": "s-17",)"
            << R"("DeviceToken": "never to be seen", "PinCode": 123456, "Crash": ")" << crash << R"("})";
        return installation.start("Crashing.exe", {"crash"});
    }

    // Waits for the crashed process itself, not for its handler, which may still be sending.
    unsigned crash(const std::string& how) const {
        const auto code = installation.waitForExit(start(how));
        REQUIRE(code);
        return *code;
    }

    std::vector<std::string> reports() const { return reportsIn(installation); }

    const Installation installation;
    const std::string url;
};

// The line of the first stack's n-th function.
std::string frameOf(const std::string& report, int number) {
    const auto start = report.find("\n  " + std::to_string(number) + "  ", report.find("\nThread "));
    return start == std::string::npos ? ""
                                      : report.substr(start + 6, report.find('\n', start + 1) - start - 6);
}

} // namespace

TEST_CASE("A crash leaves one report, which says where it happened and goes to the server") {
    struct Case {
        const char* crash;
        unsigned exitCode;
        const char* cause;
        const char* function;
    };
    // An abort ends with 128 plus the signal's number, a segmentation fault with the Windows
    // exception code. The recursion's address is left open, since it depends on where the stack
    // ends.
    const auto given = GENERATE(
        Case{"write", EXCEPTION_ACCESS_VIOLATION, "Segmentation fault at address 0x0", "writeToNowhere()"},
        Case{"call", EXCEPTION_ACCESS_VIOLATION, "Segmentation fault at address 0x0",
             "callMissingFunction()"},
        Case{"abort", 128 + SIGABRT, "Aborted", "giveUp()"},
        Case{"recursion", EXCEPTION_ACCESS_VIOLATION, "Segmentation fault at address", "callItself(int)"},
        Case{"thread", EXCEPTION_ACCESS_VIOLATION, "Segmentation fault at address 0x0", "writeToNowhere()"});
    const MonitoringServer server;
    const CrashingClient client("https://127.0.0.1:" + server.port());
    // Has to happen before the crash, or the handler would not accept the server's certificate and
    // nothing would arrive.
    trustAuthority();
    CAPTURE(given.crash);

    CHECK(client.crash(given.crash) == given.exitCode);
    const auto reports = client.reports();
    REQUIRE(reports.size() == 1);
    const auto& report = reports.front();
    INFO(report);
    CHECK(report.find(given.cause) != std::string::npos);
    // The C library's own functions stand above the one that gave up.
    bool isNamed = false;
    // Searching backwards from position 0 tests whether the frame begins with the name.
    for (int i = 0; i < 5; ++i) isNamed = isNamed || frameOf(report, i).rfind(given.function, 0) == 0;
    CHECK(isNamed);
    if (given.crash != std::string("abort")) CHECK(frameOf(report, 0).rfind(given.function, 0) == 0);
    if (given.crash == std::string("thread")) CHECK(report.find("crashBesides()") != std::string::npos);

    for (const std::string part :
         {"name=\"format\"\r\n\r\nminidump\r\n", "name=\"version\"\r\n\r\n5.11.0.2250\r\n",
          "name=\"sessionid\"\r\n\r\ns-17\r\n", "name=\"attachment_Service.log\"; filename=\"Service.log\"",
          "the last lines", "name=\"attachment_params.json\"", "\"DeviceToken\": \"***\"",
          "\"PinCode\": \"***\""}) {
        CHECK_THAT(report, Catch::Contains(part));
    }
    // The parameters contain no device id, so the field has to be left out. The monitoring token
    // belongs in the request's address, not in the report.
    CHECK(report.find("deviceid") == std::string::npos);
    CHECK(report.find("never to be seen") == std::string::npos);
    CHECK(report.find("token+1") == std::string::npos);

    // The upload may come after the client's exit. Without a request, taking the first one below
    // would be undefined.
    REQUIRE(Installation::waitFor([&] { return server.requests().size() == 1; }));
    const auto request = server.requests().front();
    CHECK(request.rfind("POST /api/dump?token=token+1 HTTP/1.1\r\n", 0) == 0);
    CHECK(request.substr(request.find("\r\n\r\n") + 4) == report);
    // The report begins with two dashes and the boundary. For "--abc\r\n" the '\r' is at 5, which
    // leaves 5 - 2 = 3 characters: "abc".
    const auto boundary = report.substr(2, report.find('\r') - 2);
    CHECK(request.find("multipart/form-data; boundary=" + boundary + "\r\n") != std::string::npos);
    // It has done its work.
    CHECK(Installation::waitFor([&] { return client.installation.running(handler).empty(); }));
}

TEST_CASE("The service's process reports its crash with its log and its parameters") {
    const Installation client;
    const auto program = "VeyradeskService.exe";
    std::ofstream(client.folder() / "params.json")
        << R"({"MonitoringToken": "never to be seen",)" << Installation::session << "}";
    // It keeps its library in its own memory then.
    setenv(platform::identityVariable.data(), platform::toText(platform::systemIdentity()).c_str(), true);
    const auto id = client.start(program, {"-RegisteredProcess", "-BaseUrl", "https://127.0.0.1:9"});
    // Only the service just started should inherit the variable, not the processes of later tests.
    unsetenv(platform::identityVariable.data());
    // The signal must not come before the program runs, as its run function is expected in the
    // report.
    REQUIRE(client.waitForLog(program, "start, url"));
    kill(static_cast<pid_t>(id), SIGSEGV);
    CHECK(client.waitForExit(id) == EXCEPTION_ACCESS_VIOLATION);
    const auto reports = reportsIn(client);
    REQUIRE(reports.size() == 1);
    CHECK_THAT(reports.front(), Catch::Contains("common::ApplicationHandler::run(") &&
                                    Catch::Contains("name=\"attachment_VeyradeskService.log\"") &&
                                    Catch::Contains("Crash Handler started successfully!") &&
                                    Catch::Contains("\"MonitoringToken\": \"***\"") &&
                                    !Catch::Contains("never to be seen"));
}

TEST_CASE("A crash that leaves a thread no stack to tell it is reported, too") {
    const CrashingClient client("https://127.0.0.1:1");
    CHECK(client.crash("recursion besides") == EXCEPTION_ACCESS_VIOLATION);
    // The handler works outside the crashed process; once it is gone, the report is finished.
    REQUIRE(Installation::waitFor([&] { return client.installation.running(handler).empty(); }));
    REQUIRE(client.reports().size() == 1);
    CHECK_THAT(client.reports().front(),
               Catch::Contains("Segmentation fault") && Catch::Contains("the last lines"));
}

TEST_CASE("A report waits until the server can be trusted") {
    const MonitoringServer server;
    const CrashingClient client("https://127.0.0.1:" + server.port());
    // The authority has not been trusted yet, so the handler has to give up and leave the report
    // in its folder.
    client.crash("write");
    REQUIRE(Installation::waitFor([&] { return client.installation.running(handler).empty(); }));
    CHECK(server.requests().empty());

    client.installation.play("trust '" + built("authority/authority.crt") + "'");
    const auto process = client.start("later");
    // The second process has not crashed yet, so this one request can only be the report left from
    // before.
    CHECK(Installation::waitFor([&] { return server.requests().size() == 1; }));
    std::ofstream(client.installation.folder() / "now");
    client.installation.waitForExit(process);
    CHECK(Installation::waitFor([&] { return server.requests().size() == 2; }));
    // Sending a report doesn't remove it from the folder.
    CHECK(client.reports().size() == 2);
}

TEST_CASE("A crash handler that dies is started again, and ends with its client") {
    const CrashingClient client("https://127.0.0.1:1");
    const auto handlers = [&] { return client.installation.running(handler); };
    const auto process = client.start("later");
    REQUIRE(Installation::waitFor([&] { return fs::exists(client.installation.folder() / "ready"); }));
    REQUIRE(handlers().size() == 1);
    const auto first = handlers().front();
    const HANDLE handle = OpenProcess(PROCESS_ALL_ACCESS, FALSE, first);
    CHECK(TerminateProcess(handle, 1));
    CloseHandle(handle);
    // Shortly after the kill the list may be empty or still contain the old handler, so only
    // another id counts.
    REQUIRE(Installation::waitFor([&] {
        const auto running = handlers();
        return !running.empty() && running.front() != first;
    }));

    // Catch runs the whole case again for each section, so both begin with a new client and a
    // replaced handler.
    SECTION("the client crashes") {
        std::ofstream(client.installation.folder() / "now");
        CHECK(client.installation.waitForExit(process) == EXCEPTION_ACCESS_VIOLATION);
        CHECK(client.reports().size() == 1);
    }
    SECTION("the client is ended") {
        const HANDLE ending = OpenProcess(PROCESS_ALL_ACCESS, FALSE, process);
        CHECK(TerminateProcess(ending, 1));
        CloseHandle(ending);
        // The exit code is the one given to TerminateProcess. An end from outside is no crash and
        // leaves no report.
        CHECK(client.installation.waitForExit(process) == 1U);
        CHECK(client.reports().empty());
    }
    CHECK(Installation::waitFor([&] { return handlers().empty(); }));
}
