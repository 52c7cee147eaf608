/*
 * Tests HTTP queries from end to end against servers on this machine: nginx with a configuration
 * per test, TLS servers with flawed certificates, and raw sockets that cut, swallow or delay what
 * they get. A test sets up a query, starts it, and lets the platform run until the finished
 * handler has been called; the recorded errors and results are then compared with what was
 * expected. Trust in the test authority lasts as long as the process, and the last test leaves a
 * thread behind, so the order of the tests matters.
 */
#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QDateTime>
#include <QFileInfo>
#include <algorithm>
#include <atomic>
#include <boost/asio/ssl.hpp>
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <iterator>
#include <list>
#include <optional>
#include <string>
#include <thread>
#include <utility>

#include "network/RawServer.h"
#include "network/proxy/INetworkConnectivity.h"
#include "platform/machine/SessionChanges.h"
#include "platform/system/Identity.h"
#include "support/Built.h"
#include "support/HeldFile.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using namespace std::string_literals;
using Error = IHttpQuery::Error;

namespace {

// A query with what it has told so far.
struct Query {
    // The handlers keep the address of this object, so a Query must stay where it was built and
    // can't be moved into another place.
    Query(TestPlatform& platform, const std::string& url)
        : platform(platform), query(platform->createHttpQuery()) {
        query->setUrl(url);
        query->setErrorHandler([this](Error error) { errors.push_back(error); });
        query->setSslErrorsHandler([this](const auto& codes) { sslErrors = codes; });
        query->setFinishedHandler([this](bool success) { results.push_back(success); });
    }
    IHttpQuery* operator->() const { return query.get(); }

    // One end is told, and after every failure one error.
    std::optional<Error> wait() {
        REQUIRE(platform.runUntil([&] { return !results.empty(); }));
        // The platform runs on for 20 ms after the first end, so that a second end or a late error
        // shows up in the counts below.
        platform.runUntil([] { return false; }, 20ms);
        REQUIRE(results.size() == 1);
        REQUIRE(errors.size() == (results[0] ? 0 : 1));
        return results[0] ? std::nullopt : std::optional(errors[0]);
    }

    TestPlatform& platform;
    std::vector<Error> errors;
    std::vector<SslError::ErrorCode> sslErrors;
    // One entry for each call of the finished handler. A test that uses the same query again has
    // to clear this and errors first, or wait would return at once with the old end.
    std::vector<bool> results;
    // Declared last and so destroyed first, while the lists that its handlers write to still
    // exist.
    QtOwned<IHttpQuery> query;
};

// The stream is a temporary, closed at the end of the statement, so the content is in the file
// when the next line of a test reads it. What was there before is replaced.
void write(const fs::path& path, const std::string& content) {
    std::ofstream(path, std::ios::binary) << content;
}

// A missing file reads as empty text, so a comparison with "old" also proves that the file is
// still there.
std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::size_t countFiles(const fs::path& folder) {
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(folder), {}));
}

std::string repeat(const std::string& text, std::size_t count) {
    std::string all;
    for (std::size_t i = 0; i < count; ++i) all += text;
    return all;
}

// A service's server, whose certificate the machine trusts.
struct Service {
    // nginx looks into its root when a request comes, so the folder for the files may be created
    // after the start. Tests can add or change files there while the server runs.
    explicit Service(const std::string& configuration)
        : server(new ServerProcess(startNginx("root FOLDER/files;" + configuration))) {
        trustAuthority();
        fs::create_directory(server->folder() / "files");
    }

    std::string address(const std::string& path) const {
        return "https://localhost:" + std::to_string(server->port()) + path;
    }
    fs::path file(const std::string& name) const { return server->folder() / "files" / name; }

    TestPlatform platform;
    // A pointer, so that a test can end the server before the rest of the service and break a
    // connection in the middle of a transfer.
    std::unique_ptr<ServerProcess> server;
};

} // namespace

// The first of them, since a process that trusts an authority does so for good.
TEST_CASE("A server that can't prove who it is gets no request, unless its flaw is listed") {
    using Code = SslError::ErrorCode;
    constexpr auto hasExpired = static_cast<Code>(6);
    constexpr auto other = static_cast<Code>(9);
    constexpr auto noIssuer = static_cast<Code>(11);
    constexpr auto notVerified = static_cast<Code>(12);
    // Here reported is what the SSL handler must have received, and ignored is the list given to
    // the query. A list that covers a part of the flaws does not help: with noIssuer alone the
    // unknown authority still fails, with noIssuer and notVerified it passes. A listed code that
    // does not occur does no harm, as the row with other and HostNameMismatch shows.
    const auto [certificate, isTrusted, reported, ignored, succeeds] =
        GENERATE(table<std::string, bool, std::vector<Code>, std::vector<Code>, bool>({
            // Its authority is unknown, and so it can't be verified.
            {"service", false, {noIssuer, notVerified}, {}, false},
            {"service", false, {}, {noIssuer}, false},
            {"service", false, {}, {noIssuer, notVerified}, true},
            {"service", true, {}, {}, true},
            {"stranger", true, {Code::HostNameMismatch}, {}, false},
            {"stranger", true, {Code::HostNameMismatch}, {other}, false},
            {"stranger", true, {}, {other, Code::HostNameMismatch}, true},
            {"expired", true, {hasExpired}, {}, false},
            {"expired", true, {}, {hasExpired}, true},
        }));
    TestPlatform platform;
    // The rows without trust stand first in the table, since trust can't be taken back for the
    // rows after them.
    if (isTrusted) trustAuthority();
    const auto server = startTlsServer(certificate);
    Query query(platform, "https://localhost:" + std::to_string(server.port()) + "/configuration");
    if (!ignored.empty()) query->ignoreSslErrors(ignored);
    query->execute();
    const auto error = query.wait();
    CHECK((query.sslErrors == reported));
    if (succeeds) {
        CHECK(error == std::nullopt);
        CHECK(query->responseText() == "hello");
        return;
    }
    CHECK(error == Error::SslHandshakeFailedError);

    // Nor does it get a file.
    const auto file = platform.folder() / "file";
    write(file, "secret");
    // This query gets no list of flaws to ignore, whatever the first one had. The refusal shows up
    // under another error here than for the plain request.
    Query upload(platform, "https://localhost:" + std::to_string(server.port()));
    upload->transferFile(file.string());
    CHECK(upload.wait() == Error::RemoteHostClosedError);
    const auto hindrance = platform->getProxyAuthenticator()->connectivity()->GetHindrance();
    // Each line checks both directions. For "expired" the hindrance must be Clock and not
    // Certificate; for "service" and "stranger" it must be Certificate and not Clock.
    CHECK((hindrance == network::Hindrance::Clock) == (certificate == "expired"));
    CHECK((hindrance == network::Hindrance::Certificate) == (certificate != "expired"));
}

TEST_CASE("A request says what it was told to say") {
    // The server answers with what it has received, so the text of the answer shows the request as
    // it went over the wire.
    Service service(R"(location /echo {
        return 200 "$request_method $http_x_test $content_type $content_length";
    })");
    const auto [operation, verb] =
        GENERATE(table<IHttpQuery::Operation, std::string>({{IHttpQuery::Operation::Get, "GET"},
                                                            {IHttpQuery::Operation::Post, "POST"},
                                                            {IHttpQuery::Operation::Put, "PUT"},
                                                            {IHttpQuery::Operation::Patch, "PATCH"},
                                                            {IHttpQuery::Operation::Delete, "DELETE"},
                                                            {static_cast<IHttpQuery::Operation>(7), "GET"}}));
    Query query(service.platform, service.address("/echo"));
    // The last row's operation, 7, is none of the five named above it and has to go out as GET.
    query->setOperation(operation);
    query->setHeader("X-Test", "first");
    // The same name again replaces the value instead of adding one. For Put the whole answer is
    // "PUT second text/x-test 4", where 4 is the length of the body "four".
    query->setHeader("X-Test", "second");
    query->setContentType("text/x-test");
    query->setBody("four");
    query->execute();
    CHECK(query.wait() == std::nullopt);
    CHECK(query->responseText() == verb + " second text/x-test 4");
}

TEST_CASE("An answer comes whole, however the network cuts it") {
    Service service(R"(add_header X-Mixed-Case "a value";)");
    // In UTF-8 the phrase takes 23 bytes, with characters of one, two and three bytes. The 50,000
    // copies make 1,150,000 bytes, so the answer comes in many pieces, and a piece may end within
    // a character.
    const auto text = repeat("Grüße aus 東京 ☂ ", 50'000);
    write(service.file("text"), text);
    // The suffix s keeps the zero and what follows it; a plain literal would end at "before".
    write(service.file("bytes"), "before\0after"s);

    Query query(service.platform, service.address("/text"));
    query->execute();
    // A wait of 0 ms merely asks: false while the query is under way, true at line's end below
    // once it has finished.
    CHECK_FALSE(query->waitForFinished(0));
    CHECK(query->waitForFinished(30'000));
    CHECK((query->responseText() == text));
    // The blocking wait above must not have cost the handler its call, nor have led to a second
    // one.
    CHECK(query.wait() == std::nullopt);
    CHECK(query->waitForFinished(0));
    CHECK(query->responseHeader("x-mixed-case") == "a value");
    CHECK(query->responseHeader("X-Other").empty());

    Query bytes(service.platform, service.address("/bytes"));
    bytes->execute();
    CHECK(bytes.wait() == std::nullopt);
    // Six bytes, the zero and five more make 12. The body keeps them all, while the text ends at
    // the zero.
    CHECK(bytes->responseBody().size() == 12);
    CHECK(bytes->responseText() == "before");
}

// The dot in the tag keeps this test out of a default Catch2 run, since it may take up to 90 s.
TEST_CASE("A server that says nothing does not keep a query", "[.long]") {
    Service service("");
    service.server->freeze();
    Query query(service.platform, service.address("/"));
    query->execute();
    REQUIRE(service.platform.runUntil([&] { return !query.results.empty(); }, 90s));
    CHECK(query.errors == std::vector{Error::TimeoutError});
}

TEST_CASE("Every failure has its name and one end") {
    Service service(R"(
        location /403 { return 403; }
        location /500 { return 500; }
        location /503 { return 503; }
        location /plain { return 302 http://localhost/; }
        location /loop { return 302 /loop; }
    )");
    // An entry that begins with a slash is a path on the test server, the others are used as they
    // stand. Port 1 on this machine is expected to have no listener, and names under .invalid are
    // reserved so that they do not resolve.
    const auto [address, error] = GENERATE(table<std::string, Error>({
        {"/404", Error::ContentNotFoundError},
        {"/403", Error::ContentAccessDenied},
        {"/500", Error::InternalServerError},
        {"/503", Error::ServiceUnavailableError},
        {"/plain", Error::InsecureRedirectError},
        {"/loop", Error::TooManyRedirectsError},
        {"https://127.0.0.1:1/", Error::ConnectionRefusedError},
        {"https://nowhere.invalid/", Error::HostNotFoundError},
        {"file:///etc/hostname", Error::ProtocolUnknownError},
        {"", Error::ProtocolUnknownError},
    }));
    Query query(service.platform, address.front() == '/' ? service.address(address) : address);
    // Needed for /plain and /loop, which fail while a redirection is followed: one leaves HTTPS
    // for HTTP, the other leads back to itself without end.
    query->enableRedirects();
    query->execute();
    CHECK(std::string(toString(*query.wait())) == toString(error));
    // A failed query still keeps the body that came with the error.
    if (address == "/404") CHECK(query->responseText().find("404 Not Found") != std::string::npos);
}

TEST_CASE("A connection that says nothing more does not hold the next request up") {
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx("location / { return 200 hello; }");
    std::atomic<int> connections = 0;
    // A relay between the query and nginx. Its first connection swallows the bytes of both
    // directions and stays open, as a network does that has silently lost a connection; later ones
    // pass everything on.
    const RawServer line([&](RawServer::Socket& socket) {
        RawServer::Socket next(socket.get_executor());
        next.connect({boost::asio::ip::address_v4::loopback(), server.port()});
        const auto pass = [](RawServer::Socket& from, RawServer::Socket& to, bool isLost) {
            boost::system::error_code end, ignored;
            for (char bytes[4096]; !end;) {
                const auto size = from.read_some(boost::asio::buffer(bytes), end);
                if (!isLost) boost::asio::write(to, boost::asio::buffer(bytes, size), ignored);
            }
            // When one direction has ended, this wakes the other, which is blocked in reading from
            // the same socket. Without it the join below could wait for good.
            shutdown(to.native_handle(), SHUT_RDWR);
        };
        const bool isLost = ++connections == 1;
        // Both directions block while they read, so each needs a thread of its own.
        std::thread back([&] { pass(next, socket, isLost); });
        pass(socket, next, isLost);
        back.join();
    });
    const auto url = "https://localhost:" + std::to_string(line.port());
    {
        // The first query goes in the inner block while its connection is still open and silent.
        // The next one to the same address must not be sent over that connection, or it would get
        // no answer within its 5 s.
        Query silent(platform, url);
        silent->execute();
        CHECK_FALSE(platform.runUntil([&] { return !silent.results.empty(); }, 1s));
    }
    Query next(platform, url);
    next->execute();
    CHECK(platform.runUntil([&] { return !next.results.empty(); }, 5s));
    CHECK(next->responseText() == "hello");
}

TEST_CASE("Who answers one request does not get the next by keeping the connection") {
    Service service("location / { return 200 $connection; }");
    const auto ask = [&] {
        Query query(service.platform, service.address("/"));
        query->execute();
        CHECK(query.wait() == std::nullopt);
        return query->responseText();
    };
    // In nginx, $connection is the serial number of the connection. Two equal answers would mean
    // that the second query had reused the connection of the first.
    CHECK(ask() != ask());
}

TEST_CASE("A redirection is followed when it is asked for") {
    Service service("location /from { return 302 /to; } location /to { return 200 there; }");
    Query direct(service.platform, service.address("/from"));
    direct->execute();
    // Without enableRedirects the 302 is itself the end, reported as an error, but its headers can
    // still be read. nginx makes a whole address of the relative target.
    CHECK(direct.wait() == Error::UnknownContentError);
    CHECK(direct->responseHeader("Location") == service.address("/to"));

    Query redirected(service.platform, service.address("/from"));
    redirected->enableRedirects();
    redirected->execute();
    CHECK(redirected.wait() == std::nullopt);
    CHECK(redirected->responseText() == "there");
}

TEST_CASE("A download takes its place when it is whole") {
    Service service("location /slow { limit_rate 100k; } location /moved { return 302 /login; }");
    // 200,000 lines of 16 bytes make 3,200,000 bytes. At 100k a second /slow needs about half a
    // minute, so the sections below can break in while it is still running.
    const auto content = repeat("0123456789abcde\n", 200'000);
    write(service.file("data"), content);
    write(service.file("slow"), content);
    const auto folder = service.platform.folder() / "downloads";
    const auto target = folder / "data";
    fs::create_directory(folder);
    write(target, "old");

    // Atomic, since progress can be told on another thread than the test's; the test of the
    // hanging disk depends on that.
    std::atomic<std::int64_t> received = 0;
    std::atomic<std::int64_t> total = 0;
    const auto hasBegun = [&] { return received > 0; };
    Query query(service.platform, service.address("/data"));
    const auto changed = QFileInfo(target.c_str()).lastModified().toMSecsSinceEpoch();
    // The query is given the time at which the target was last changed, in milliseconds. It may
    // replace the file as long as that time still holds.
    query->enableReplacing(changed);
    query->setDownloadProgressHandler([&](const auto& progress) {
        received = progress.transferredBytes;
        total = progress.totalBytes;
        CHECK(progress.filePath == target.string());
    });

    SECTION("whole") {
        query->downloadFile(target.string());
        CHECK(query.wait() == std::nullopt);
        CHECK((read(target) == content));
        CHECK(received == static_cast<std::int64_t>(content.size()));
        CHECK(total == received);
    }
    SECTION("beside what somebody has saved there since it may be replaced") {
        write(target, "new");
        // Both writes may fall into the same millisecond. The 5 ms more make sure that the file's
        // time differs from the one in changed.
        fs::last_write_time(target, fs::last_write_time(target) + std::chrono::milliseconds(5));
        query->downloadFile(target.string());
        CHECK(query.wait() == std::nullopt);
        CHECK(read(target) == "new");
        CHECK((read(folder / "data (2)") == content));
        // Removed so that the count at the end of the test, which holds for every section, finds
        // the target alone.
        fs::remove(folder / "data (2)");
    }
    SECTION("as long as allowed") {
        // The limit is inclusive: 3,200,000 bytes pass here, and the next section refuses the same
        // file with a limit of 3,199,999.
        query->limitDownload(static_cast<std::int64_t>(content.size()));
        query->downloadFile(target.string());
        CHECK(query.wait() == std::nullopt);
        CHECK((read(target) == content));
    }
    SECTION("longer than allowed") {
        query->limitDownload(static_cast<std::int64_t>(content.size()) - 1);
        query->downloadFile(target.string());
        CHECK(query.wait() == Error::OperationCanceledError);
        CHECK(read(target) == "old");
    }
    SECTION("shorter than it must be") {
        const auto size = static_cast<std::int64_t>(content.size());
        // The second number is the least size allowed. 3,200,001 is one byte more than the file
        // has, while the upper limit of 6,400,000 is far away and can't be the reason.
        query->limitDownload(2 * size, size + 1);
        query->downloadFile(target.string());
        CHECK(query.wait() == Error::UnknownContentError);
        CHECK(read(target) == "old");
    }
    SECTION("the server has none") {
        query->setUrl(service.address("/missing"));
        query->downloadFile(target.string());
        CHECK(query.wait() == Error::ContentNotFoundError);
        CHECK(read(target) == "old");
    }
    SECTION("the server only points elsewhere") {
        // Redirections are not enabled, so the 302 must neither be followed nor be saved as the
        // file.
        query->setUrl(service.address("/moved"));
        query->downloadFile(target.string());
        CHECK(query.wait() == Error::UnknownContentError);
        CHECK(read(target) == "old");
    }
    SECTION("the connection breaks") {
        query->setUrl(service.address("/slow"));
        query->downloadFile(target.string());
        CHECK(service.platform.runUntil(hasBegun));
        // Ends the server while the slow file is on its way, which the query sees as a closed
        // connection.
        service.server.reset();
        CHECK(query.wait() == Error::RemoteHostClosedError);
        CHECK(read(target) == "old");
    }
    SECTION("the owner gives up") {
        query->setUrl(service.address("/slow"));
        query->downloadFile(target.string());
        CHECK(service.platform.runUntil(hasBegun));
        query->abort();
        CHECK(query.wait() == Error::OperationCanceledError);
        CHECK(read(target) == "old");
    }
    SECTION("the owner lets go of it") {
        query->setUrl(service.address("/slow"));
        query->downloadFile(target.string());
        CHECK(service.platform.runUntil(hasBegun));
        // Lets go of the query alone. The lists in the Query stay, so a handler called in the next
        // 100 ms would still leave its trace there.
        query.query.reset();
        service.platform.runUntil([] { return false; }, 100ms);
        CHECK(query.results.empty());
        CHECK(read(target) == "old");
    }
    SECTION("the disk is full") {
        // By default this signal ends the process when a write goes beyond the size limit.
        // Ignored, it leaves the write to fail with an error, as it would on a full disk.
        const auto action = std::signal(SIGXFSZ, SIG_IGN);
        rlimit before{};
        getrlimit(RLIMIT_FSIZE, &before);
        // The soft limit of 1,000,000 bytes lies within the 3,200,000 of the file. The hard limit
        // stays as it was, so that the soft one can be raised again afterwards.
        const rlimit low{1'000'000, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &low);
        query->downloadFile(target.string());
        CHECK(query.wait() == Error::OperationCanceledError);
        // The limit holds for the whole process, so it has to be lifted before other files are
        // written.
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, action);
        CHECK(read(target) == "old");
    }
    // However a download ended, nothing half done is left beside the target.
    CHECK(countFiles(folder) == 1);
}

TEST_CASE("A download goes on where it was cut, or begins again where the server can't go on with the same") {
    // Some servers tell versions apart by their date alone.
    const auto [path, isSame, tags] = GENERATE(table<std::string, bool, std::string>({
        {"/data", true, "on"},
        {"/whole", true, "on"},
        {"/data", false, "on"},
        {"/data", true, "off"},
        {"/data", false, "off"},
    }));
    // The paths /slow, /whole and /data lead to the same file. One slows it down so that it can be
    // cut, one refuses ranges so that a download can't go on in the middle, and /data has neither
    // restriction.
    Service service("etag " + tags + R"(;
        location /slow { limit_rate 100k; alias FOLDER/files/data; }
        location /whole { max_ranges 0; alias FOLDER/files/data; }
        location /hotel { default_type text/html; return 200 '<html>'; })");
    const auto content = repeat("0123456789abcde\n", 200'000);
    write(service.file("data"), content);
    const auto target = service.platform.folder() / "data";
    std::atomic<std::int64_t> received = 0;
    Query query(service.platform, service.address("/slow"));
    query->setDownloadProgressHandler([&](const auto& progress) { received = progress.transferredBytes; });
    query->downloadFile(target.string());
    CHECK(service.platform.runUntil([&] { return received > 0; }));
    // The server stops but keeps its folder, and it is started again below for the second half of
    // the download.
    service.server->stop();
    CHECK(query.wait() == Error::RemoteHostClosedError);
    CHECK_FALSE(fs::exists(target));
    const auto next = isSame ? content : repeat("another file!\n", 200'000);
    if (!isSame) {
        write(service.file("data"), next);
        // HTTP gives dates in whole seconds. Ten seconds ahead, the new file differs by its date
        // even where the server sends no tag.
        fs::last_write_time(service.file("data"), fs::file_time_type::clock::now() + 10s);
    }
    service.server->start();

    // What comes with a refusal is no part of it.
    const auto goOn = [&](const std::string& path) {
        query.results.clear();
        query.errors.clear();
        query->setUrl(service.address(path));
        query->downloadFile(target.string());
        return query.wait();
    };
    // These two refusals come between the cut and the real continuation. Their bodies must not be
    // added to the part that is already there, or the comparison at the end would fail.
    CHECK(goOn("/missing") == Error::ContentNotFoundError);
    CHECK(goOn("/hotel") == Error::UnknownContentError);
    CHECK(goOn(path) == std::nullopt);
    // Content-Range must be there exactly when the download went on in the middle. For /data with
    // the same file it is not empty; for /whole, or once the file has changed, it is empty and the
    // whole file was sent again.
    CHECK(query->responseHeader("Content-Range").empty() != (path == "/data" && isSame));
    CHECK((read(target) == next));
}

TEST_CASE("A page that comes in a file's place is no beginning of it") {
    Service service("location /page { return 200 page; }");
    const auto content = repeat("0123456789abcde\n", 1000);
    write(service.file("data"), content);
    const auto target = service.platform.folder() / "data";
    const auto size = static_cast<std::int64_t>(content.size());
    Query query(service.platform, service.address("/page"));
    // The size must be exactly 16,000 bytes, and "page" has 4. If those 4 were kept as a
    // beginning, the second download would go on after them and the file would start with "page".
    query->limitDownload(size, size);
    query->downloadFile(target.string());
    CHECK(query.wait() == Error::UnknownContentError);

    query.results.clear();
    query.errors.clear();
    query->setUrl(service.address("/data"));
    query->downloadFile(target.string());
    CHECK(query.wait() == std::nullopt);
    CHECK((read(target) == content));
}

TEST_CASE("A page is nothing that the service would say, unless a technician has sent it") {
    // The page opens with a byte order mark and a line break, so its first tag is not at the first
    // byte.
    const std::string page = "\xEF\xBB\xBF\n<html>Welcome to our hotel!</html>";
    Service service("default_type text/html; location /page { return 200 '" + page +
                    "'; } location /word { return 200 OK; }");
    struct Case {
        std::string path, file;
        bool isServices;
    };
    // The last column holds for the download alone. Every answer is declared as HTML, yet the word
    // OK passes for notes.txt, while a real page passes only where the file asked for is itself
    // HTML.
    const auto [path, file, isServices] = GENERATE(values<Case>({
        {"/page", "notes.txt", false},
        {"/word", "notes.txt", true},
        {"/page", "offer.html", true},
    }));
    INFO(path << ' ' << file);
    const auto expected = [](bool isGood) {
        return isGood ? std::nullopt : std::optional(Error::UnknownContentError);
    };
    const auto place = service.platform.folder() / file;
    Query download(service.platform, service.address(path));
    download->downloadFile(place.string());
    CHECK(download.wait() == expected(isServices));
    CHECK(fs::exists(place) == isServices);

    // Where the download was refused, there is no file yet; this makes sure that the upload has
    // one to send.
    write(place, "What the customer sends");
    Query upload(service.platform, service.address(path));
    upload->transferFile(place.string());
    // For an upload and a plain request the name of the file plays no part: the page is refused
    // and the word is accepted.
    CHECK(upload.wait() == expected(path == "/word"));
    Query request(service.platform, service.address(path));
    request->execute();
    CHECK(request.wait() == expected(path == "/word"));
    const auto& way = *service.platform->getProxyAuthenticator()->connectivity();
    // The page is taken for a sign-in page in both of its rows, also in the one where the download
    // of offer.html succeeded.
    CHECK((way.GetHindrance() == network::Hindrance::SignInPage) == (path == "/page"));
}

TEST_CASE("An upload sends the file with its name") {
    // nginx stores what is PUT under its root, here as files/uploaded. A body size of 0 switches
    // its limit off, and "always" adds the header to answers of any status.
    Service service(R"(
        dav_methods PUT;
        client_max_body_size 0;
        add_header X-Got "$http_content_disposition|$content_type|$content_length" always;
        location /moved { return 302 /login; }
    )");
    const auto content = repeat("0123456789abcdef", 300'000);
    // The blank in the name shows that the header quotes it.
    const auto path = service.platform.folder() / "a b.txt";
    write(path, content);
    std::int64_t sent = 0;
    Query query(service.platform, service.address("/uploaded"));
    query->setUploadProgressHandler([&](const auto& progress) {
        // Keeps the highest value told, so that a later, lower one would not spoil the comparison
        // below.
        sent = std::max(sent, progress.transferredBytes);
        CHECK(progress.filePath == path.string());
    });
    query->transferFile(path.string());
    CHECK(query.wait() == std::nullopt);
    CHECK((read(service.file("uploaded")) == content));
    // 300,000 times 16 bytes give the length of 4,800,000.
    CHECK(query->responseHeader("X-Got") ==
          R"(attachment; filename="a b.txt"|application/octet-stream|4800000)");
    CHECK(sent == static_cast<std::int64_t>(content.size()));

    // Such as to the page of a login that has run out.
    Query moved(service.platform, service.address("/moved"));
    moved->transferFile(path.string());
    CHECK(moved.wait() == Error::UnknownContentError);
}

TEST_CASE("A server's answer to a file counts, also when it closes the connection without a goodbye") {
    namespace ssl = boost::asio::ssl;
    // A server may refuse a file before it has the whole.
    const auto [takesFile, answer, error] = GENERATE(table<bool, std::string, std::optional<Error>>({
        {false, "404 Unknown\r\nContent-Length: 0", Error::ContentNotFoundError},
        {true, "200 OK\r\nConnection: close", std::nullopt},
    }));
    TestPlatform platform;
    trustAuthority();
    // 16,000,000 bytes. In the first row the server answers after the head and does not read the
    // rest, so the query has to notice the answer even though its file has not been taken.
    const auto content = repeat("0123456789abcdef", 1'000'000);
    // The two names from the structured binding are copied by name, since C++17 does not let a
    // lambda capture such names by reference.
    const RawServer server([&, takesFile = takesFile, answer = answer](RawServer::Socket& socket) {
        socket.set_option(boost::asio::ip::tcp::no_delay(true));
        ssl::context context(ssl::context::tls_server);
        context.use_certificate_chain_file(built("authority/service.crt"));
        context.use_private_key_file(built("authority/service.key"), ssl::context::pem);
        ssl::stream<RawServer::Socket&> stream(socket, context);
        stream.handshake(ssl::stream_base::server);
        std::string head;
        boost::asio::read_until(stream, boost::asio::dynamic_buffer(head), "\r\n\r\n");
        // Reading up to the blank line may already have brought some of the file along. If head
        // holds 300 bytes and the blank line is found at 196, then 300 - 196 - 4 = 100 bytes of
        // the file are in it, and 15,999,900 are still to come.
        std::string rest(content.size() - (head.size() - head.find("\r\n\r\n") - 4), '\0');
        if (takesFile) boost::asio::read(stream, boost::asio::buffer(rest));
        boost::asio::write(stream, boost::asio::buffer("HTTP/1.1 " + answer + "\r\n\r\n"));
        // Closes the TCP connection without the closing message of TLS. The 200 answer gives no
        // length, so this is also the sole sign that it is complete.
        socket.close();
    });
    const auto path = platform.folder() / "file";
    write(path, content);
    Query query(platform, "https://localhost:" + std::to_string(server.port()));
    query->transferFile(path.string());
    CHECK(query.wait() == error);
}

TEST_CASE("A transfer that can't start is reported too") {
    Service service("");
    Query query(service.platform, service.address("/"));
    SECTION("no file to send") {
        query->transferFile("/missing/file");
    }
    SECTION("no name") {
        query->transferFile("");
    }
    SECTION("no place for a download") {
        query->downloadFile("/missing/file");
    }
    // The failure comes before anything is sent, yet it has to arrive through the same handlers,
    // with one error and one end.
    CHECK(query.wait() == Error::OperationCanceledError);
    CHECK(query->waitForFinished(0));
}

TEST_CASE(
    "Where the customer has signed out, their files wait, and are not touched with the system's rights") {
    Service service("");
    write(service.file("a.txt"), "abc");
    const auto target = service.server->folder() / "a.txt";
    // As a service.
    setenv(platform::identityVariable.data(), platform::toText(platform::systemIdentity()).c_str(), true);
    REQUIRE(platform::signOut(WTSGetActiveConsoleSessionId()));
    Query query(service.platform, service.address("/a.txt"));
    query->useCustomersRights(false);
    SECTION("one that they take") {
        query->downloadFile(target.string());
    }
    SECTION("one that they send") {
        query->transferFile(service.file("a.txt").string());
    }
    CHECK(query.wait() == Error::OperationCanceledError);
    // The general error is the same as for a transfer that was given up; this tells that the file
    // was the reason.
    CHECK(query->fileProblem() == common::FileProblem::Cut);
    CHECK_FALSE(fs::exists(target));
    unsetenv(platform::identityVariable.data());
}

TEST_CASE("A disk that hangs holds up nothing but files") {
    Service service("location /answer { return 200 there; } location /data { return 200 content; }");
    const auto path = service.platform.folder() / "file";
    Query file(service.platform, service.address("/data"));
    // One promise tells the test that the progress handler has been entered, the other lets the
    // handler go on. What a section stores in goOn ends its hold-up.
    std::promise<void> hangs, goesOn;
    std::function<void()> goOn;
    SECTION("when it is to be read") {
        const auto holder = holdUp(path);
        file->transferFile(path.string());
        // Gives the transfer time to reach the file before the other query starts.
        std::this_thread::sleep_for(200ms);
        // The holder is captured by value, since the section's own variable is gone when goOn is
        // called.
        goOn = [holder] { holder->signal(SIGKILL); };
    }
    SECTION("when it is written") {
        // Called between one write and the next.
        file->setDownloadProgressHandler([&, isFirst = true](const auto&) mutable {
            // Blocks on the first call alone. A second one would set the promise again, which
            // throws.
            if (!std::exchange(isFirst, false)) return;
            hangs.set_value();
            goesOn.get_future().wait();
        });
        file->downloadFile(path.string());
        // The test's thread waits here without running the platform, so the handler has to be
        // called on another thread.
        hangs.get_future().wait();
        goOn = [&] { goesOn.set_value(); };
    }
    Query other(service.platform, service.address("/answer"));
    other->execute();
    CHECK(other->waitForFinished(10'000));
    // Still not finished, which shows that the other query did get its answer during the hold-up
    // and not after it.
    CHECK_FALSE(file->waitForFinished(0));

    goOn();
    CHECK(file->waitForFinished(10'000));
}

TEST_CASE("A file whose server does not answer is in no other file's way") {
    Service service("dav_methods PUT;");
    const RawServer silent([](auto& socket) {
        while (true) RawServer::readHead(socket);
    });
    const auto path = service.platform.folder() / "file";
    write(path, "abc");
    // A list leaves its elements in place as it grows. The handlers hold each Query's address,
    // which a vector would make invalid.
    std::list<Query> queries;
    const auto send = [&](const std::string& url) {
        queries.emplace_back(service.platform, url)->transferFile(path.string());
    };
    send(silent.address());
    // With the silent one, 41 uploads are open at once. If it held up a shared queue, or if few
    // transfers could run side by side and it blocked them, the others would not end.
    for (int i = 0; i < 40; ++i) send(service.address("/" + std::to_string(i)));
    // Begins with the second query, since the first gets no answer.
    for (auto query = std::next(queries.begin()); query != queries.end(); ++query)
        REQUIRE(query->wait() == std::nullopt);
}

TEST_CASE("Nothing is called any more once the handlers are reset") {
    Service service("location / { return 200; }");
    Query query(service.platform, service.address("/"));
    query->execute();
    CHECK(query->waitForFinished(30'000));
    // The query has finished, but its handler has not been called yet. The reset must also hold
    // back that call, which would otherwise come while the platform runs for the next 100 ms.
    query->resetHandlers();
    service.platform.runUntil([] { return false; }, 100ms);
    CHECK(query.results.empty());
}

// The last of them, since it leaves a thread behind.
TEST_CASE("A disk that hangs does not keep the process from ending") {
    // Machine and platform are made separately, so that the platform can be ended within the test
    // while the folder with the hanging file remains.
    const TestMachine machine;
    const auto path = machine.folder() / "file";
    // For good: the thread that is left behind must not wake up while the process ends.
    [[maybe_unused]] static const auto* const holder = new auto(holdUp(path));
    auto platform = std::make_unique<RunningPlatform>();
    auto query = (*platform)->createHttpQuery();
    query->setUrl("https://localhost/");
    query->transferFile(path.string());
    // Lets the transfer get as far as the hanging file; released earlier, the query might not have
    // touched it yet.
    std::this_thread::sleep_for(200ms);

    const auto start = std::chrono::steady_clock::now();
    query.reset();
    // Letting go of the query must not wait for the file. The platform may take longer to end, but
    // both limits count from the same start.
    CHECK(std::chrono::steady_clock::now() - start < 1s);
    platform.reset();
    CHECK(std::chrono::steady_clock::now() - start < 20s);
}
