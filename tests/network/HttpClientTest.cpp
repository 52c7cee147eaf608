/*
 * Runs the client's HTTP code against real nginx servers, against raw answers written by hand, and
 * once without a socket by feeding bytes to the response parser. The usual path is a
 * NetworkClient, then a server, then ask, which turns the event loop until the answer is there;
 * status, body and log lines are compared afterwards. Many servers answer with nginx's
 * $connection, the serial number of the connection, so equal bodies or headers mean that a
 * connection was used again. Servers choose free ports, so addresses are put together while the
 * test runs.
 */
#include <catch2/catch.hpp>
#include <fstream>

#include "NetworkClient.h"
#include "RawServer.h"
#include "network/http/AsyncHTTPResponseData.h"
#include "network/http/HTTPCookieStore.h"
#include "support/LogLines.h"
#include "support/ServerProcess.h"

using namespace std::string_literals;

namespace {

// The host can be changed to localhost, which reaches the same server under another name. Tests
// use this to show that cookies, credentials and a connection belong to the name and not to the
// machine.
std::string addressOf(const ServerProcess& server, const std::string& path = "/",
                      const std::string& host = "127.0.0.1") {
    return "https://" + host + ':' + std::to_string(server.port()) + path;
}

} // namespace

TEST_CASE("Every form of an answer is read to its end, and the connection is kept where that can be") {
    NetworkClient client;
    trustAuthority();
    // Each location ends its answer in another way. A 204 and a 304 have no body, even if the 304
    // names 77 bytes, so a client that waited for them would hang. The server includes (ssi) make
    // the length of the page unknown in advance, so /chunked sends chunks, while /open may not and
    // can only end with the connection.
    const auto server = startNginx(R"(
        root FOLDER;
        location /length { add_header Connections $connection; return 200 'known length'; }
        location /nothing { add_header Connections $connection always; return 204; }
        location /unchanged { add_header Connections $connection always; add_header Content-Length 77 always; return 304; }
        location /chunked { gzip off; proxy_pass https://127.0.0.1:PORT/source; proxy_http_version 1.1; add_header Connections $connection; }
        location /close { keepalive_timeout 0; add_header Connections $connection; return 200 'the last one'; }
        location /open { chunked_transfer_encoding off; ssi on; default_type text/html; alias FOLDER/page; }
        location /source { ssi on; default_type text/html; add_header Connections $connection; alias FOLDER/page; }
    )");
    // nginx replaces the echo command with the method while it sends the page, so the body becomes
    // "one GET two".
    std::ofstream(server.folder() / "page") << "one <!--#echo var='request_method' --> two";
    const auto connection = client.factory().GetHTTPConnection();
    const auto ask = [&](const std::string& path) {
        return client.ask(*connection, addressOf(server, path));
    };

    // All requests go through one connection object. An answer that was read too short or too far
    // would spoil the next one, so the order of the paths is part of the test.
    const auto first = ask("/length");
    CHECK(first.body == "known length");
    // Asked for in lower case although the server writes "Connections", so this also needs a
    // lookup that ignores case.
    const auto number = first.response->GetHeader("connections");
    CHECK(ask("/nothing").status == 204);
    CHECK(ask("/unchanged").status == 304);
    const auto chunked = ask("/chunked");
    CHECK(chunked.body == "one GET two");
    CHECK(chunked.response->GetHeader("Transfer-Encoding") == "chunked");
    CHECK(ask("/missing").status == 404);
    const auto last = ask("/close");
    CHECK(last.body == "the last one");
    // The same number after five other answers shows that each of them left the connection usable,
    // including the 404.
    CHECK(last.response->GetHeader("Connections") == number);
    // With keepalive_timeout 0 the server closes behind /close, so this request needs a new
    // connection and gets another number.
    CHECK(ask("/length").response->GetHeader("Connections") != number);
    const auto open = ask("/open");
    CHECK(open.body == "one GET two");
    // Without a length and without chunks, only the end of the connection tells the client that
    // the body is complete.
    CHECK(open.response->GetHeader("Content-Length").empty());
    CHECK(open.response->GetHeader("Transfer-Encoding").empty());
}

TEST_CASE("A server that has closed an idle connection meanwhile is asked again on a new one") {
    NetworkClient client;
    trustAuthority();
    const LogLines log;
    const auto server = startNginx("keepalive_timeout 2; location / { return 200 $connection; }");
    // Each of these calls gets its connection from the factory anew. The equal number on the next
    // line shows that the network connection outlives a single call.
    const auto first = client.ask(addressOf(server)).body;
    CHECK(client.ask(addressOf(server)).body == first);
    // The condition is never true, so this just runs the loop for 3 seconds, one more than the
    // server keeps an idle connection.
    client.runUntil([] { return false; }, std::chrono::seconds(3));
    const auto second = client.ask(addressOf(server)).body;
    CHECK(second != first);
    CHECK_FALSE(second.empty());
    // Losing an idle connection is normal, so it must not leave an error in the log.
    CHECK(log.count("Error") == 0);
}

TEST_CASE(
    "A redirect is followed as a browser would, and credentials stay with the server that they are for") {
    NetworkClient client;
    trustAuthority();
    // The body repeats method, address and credentials as they arrived. Without credentials it
    // ends with a blank.
    const auto tell =
        R"( location /tell { return 200 "$request_method $request_uri $http_authorization"; } )"s;
    const auto other = startNginx(tell);
    // With absolute_redirect off, nginx sends a path such as /tell as it stands, so the client has
    // to complete it from the address it asked.
    const auto server = startNginx(tell + R"(
        location /folder/relative { return 302 tell?a=1; }
        location /folder/tell { return 301 /tell?a=b%20c&d#part; }
        location /after/post { return 303 /tell; }
        location /other { return 307 https://127.0.0.1:)" +
                                   std::to_string(other.port()) + R"(/tell; }
        location /other-host { return 302 //localhost:PORT/tell; }
        location /plain { return 302 http://127.0.0.1:1/tell; }
        location /mail { return 302 mailto:somebody; }
        location /round { return 302 /round; }
        absolute_redirect off;
    )");
    // Starts each redirect as a POST with a body and credentials, so that the answer shows which
    // of these survived the way.
    const auto follow = [&](const std::string& path) {
        return client.ask(addressOf(server, path), [](network::IHTTPRequest& request) {
            request.SetMethod("POST");
            request.SetBody(toBytes("body"));
            request.AddHeader("Authorization", "API-KEY secret");
        });
    };
    // Two steps: "tell?a=1" is taken relative to /folder/ and replaces the query old=1, then
    // /folder/tell leads to /tell. The part behind # is not sent, %20 stays encoded, and the
    // method stays POST after 302 and 301.
    CHECK(follow("/folder/relative?old=1").body == "POST /tell?a=b%20c&d API-KEY secret");
    // A 303 turns the POST into a GET, but the credentials stay since the server is the same.
    CHECK(follow("/after/post").body == "GET /tell API-KEY secret");
    // Another port counts as another server, so the credentials are dropped. The next check does
    // the same with another host name on the same port.
    CHECK(follow("/other").body == "POST /tell ");
    CHECK(follow("/other-host").body == "POST /tell ");
    // A redirect from https to http is not followed, nor one to a scheme other than HTTP. The
    // caller gets the 302 itself. For /round, which leads to itself, following ends at some point
    // with the 302 as well.
    CHECK(follow("/plain").status == 302);
    CHECK(follow("/mail").status == 302);
    CHECK(follow("/round").status == 302);
    // The connection works after a request to another address, too.
    const auto connection = client.factory().GetHTTPConnection();
    CHECK(client.ask(*connection, addressOf(server, "/other")).body == "GET /tell ");
    CHECK(client.ask(*connection, addressOf(server, "/tell")).body == "GET /tell ");
}

TEST_CASE("A server gets back its own cookies, and only those") {
    NetworkClient client;
    trustAuthority();
    const LogLines log;
    // The cookie "two" contains a carriage return, since nginx turns \r in quotes into one. It
    // must not be kept, as it could begin a header line of its own in later requests.
    const auto server = startNginx(R"(
        location /set { add_header Set-Cookie "own=geheim"; add_header Set-Cookie "there=1; Path=/tell"; add_header Set-Cookie "two=1\rAuthorization: x"; return 200 set; }
        location / { return 200 "$http_cookie"; }
    )");
    // Set without a server, so it goes to each host, unlike the cookies that come from an answer.
    client.factory().GetCookieStore()->SetCookie("everywhere=1");
    client.ask(addressOf(server, "/set"));
    // The cookie "there" is limited to /tell and is missing in the next check, for the path /.
    CHECK(client.ask(addressOf(server, "/tell")).body == "everywhere=1; own=geheim; there=1");
    CHECK(client.ask(addressOf(server, "/")).body == "everywhere=1; own=geheim");
    CHECK(client.ask(addressOf(server, "/tell", "localhost")).body == "everywhere=1");
    // The connection is a new one, yet the cookie is gone for the following request too:
    // connections of one factory share the cookies.
    client.factory().GetHTTPConnection()->RemoveCookie("own");
    CHECK(client.ask(addressOf(server, "/")).body == "everywhere=1");
    // The value of a cookie must not reach the log, whether it is received or sent.
    CHECK(log.count("geheim") == 0);
}

TEST_CASE("Four connections work for a server, 64 requests wait behind them, and more are refused") {
    NetworkClient client;
    trustAuthority();
    const auto server = startNginx("location / { return 200 $connection; }");
    const auto connection = client.factory().GetHTTPConnection();
    std::map<std::string, int> answers;
    int done = 0, refused = 0;
    // 70 requests are 4 at work, 64 waiting and 2 refused. They are submitted before the loop runs
    // again, so none can finish in between.
    for (int i = 0; i < 70; ++i) {
        connection->Submit(addressOf(server), [&](network::HTTPStatusCode status, auto response) {
            ++done;
            // A refused request also gets its callback, with a null response, so done reaches 70
            // in any case.
            if (!response) {
                CHECK(status == network::HTTPStatusCode::ConnectionUnavailable);
                ++refused;
                return;
            }
            const auto body = response->TakeBody();
            // The key is the connection number from the body, so the size of the map is the number
            // of connections used.
            ++answers[{body.begin(), body.end()}];
        });
    }
    REQUIRE(client.runUntil([&] { return done == 70; }));
    CHECK(refused == 2);
    CHECK(answers.size() == 4);
    CHECK(client.ask(*connection, addressOf(server, "/", "localhost")).status == 1);
    connection->AsyncClose();
    CHECK(client.ask(*connection, addressOf(server)).status == 1);
    // Cut to 16 bits, this port would be the server's.
    CHECK(client.ask("https://127.0.0.1:" + std::to_string(65536 + server.port())).status == 1);
}

TEST_CASE("What comes from a server may be anything") {
    struct Case {
        std::string answer;
        // The status from the answer, or 0 or 5 when the client could not use it.
        unsigned status;
        std::string body;
        // Each failure has an error line.
        std::string line;
    };
    // The first group counts as success: a missing reason, a line without a colon, interim answers
    // before the real one, bytes beyond the length, and chunks that stop without the closing 0. A
    // broken gzip body gives 200 with an empty body. In the second group, 0 means that the first
    // line is no usable status line, and 5 that the answer broke off, was too long or had a bad
    // chunk size. So "Content-Length: 9" with only "ok" gives 5 and no partial body.
    const auto [answer, status, body, line] = GENERATE(values<Case>({
        {"HTTP/1.1 200\r\nContent-Length: 2\r\n\r\nok", 200, "ok", ""},
        {"HTTP/2 200 OK\r\nno colon\r\nContent-Length: 2\r\n\r\nok", 200, "ok", ""},
        {"HTTP/1.1 103 Early Hints\r\nLink: x\r\n\r\nHTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 201 "
         "C\r\nContent-Length: 2\r\n\r\nok",
         201, "ok", ""},
        {"HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok and more", 200, "ok", ""},
        {"HTTP/1.1 200 OK\r\n\r\n", 200, "", ""},
        {"HTTP/1.1 200 OK\r\nServer: x\r\n\r\nuntil the end", 200, "until the end", ""},
        {"HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nContent-Length: 2\r\n\r\nok", 200, "", ""},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n2;x=y\r\nok\r\n0\r\nTrailer: 1\r\n\r\n", 200,
         "ok", ""},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nok\r\n", 200, "ok", ""},

        {"", 5, "", "Error while receiving HTTP headers"},
        {"It works!\r\n", 0, "", "Invalid response received from <http://127.0.0.1"},
        {"HTTP/1.1 0 OK\r\n\r\n", 0, "", "Invalid response received"},
        {std::string(300'000, 'x'), 5, "", "Error while receiving HTTP headers"},
        {"HTTP/1.1 200 OK\r\n" + std::string(300'000, 'x'), 5, "", "Error while reading HTTP headers"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nok", 5, "",
         "Error while reading content of fixed size"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 9999999999999\r\n\r\nok", 5, "", "content of fixed size"},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\nxy\r\n", 5, "",
         "Error while reading HTTP chunk size"},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nok", 5, "",
         "Error while reading chunk of size 5"},
    }));
    INFO(answer.substr(0, 100));
    NetworkClient client;
    const LogLines log;
    // The name is bound anew since a lambda can't portably capture a structured binding. When the
    // function returns, the server shuts the connection down, which is the end that some cases
    // depend on.
    const RawServer server([&answer = answer](RawServer::Socket& socket) {
        RawServer::readHead(socket);
        RawServer::say(socket, answer);
    });
    const auto result = client.ask(server.address());
    CHECK(result.status == status);
    CHECK(result.body == body);
    // The extra brackets are needed, since Catch can't take apart an expression with ||.
    CHECK((line.empty() || log.count(line) == 1));
    // A bad answer must not make the client send the request again.
    CHECK(server.connections() == 1);
}

TEST_CASE("An answer is the same, however small the pieces are that it comes in") {
    const auto [answer, expected] = GENERATE(table<std::string, std::string>({
        {"HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", "ok"},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n", ""},
        {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n1\r\no\r\n1;x=y\r\nk\r\n0\r\nTrailer: "
         "1\r\n\r\n",
         "ok"},
    }));
    const LogLines log;
    network::AsyncHTTPResponseData data({}, "GET");
    for (const char c : answer) {
        // Checked before each byte, so the answer may not count as complete until the very last
        // one, here the end of the blank line behind a trailer.
        REQUIRE_FALSE(data.isDone());
        *data.room().data = static_cast<unsigned char>(c);
        data.commit(1);
    }
    REQUIRE(data.isDone());
    CHECK(data.status() == network::HTTPStatusCode::OK);
    CHECK_FALSE(data.ShouldCloseConnection());
    const auto body = data.takeResponse()->TakeBody();
    CHECK(std::string(body.begin(), body.end()) == expected);
    CHECK(log.count("Assertion failed") == 0);
}

TEST_CASE("An aborted request fails once, and is not sent again") {
    NetworkClient client;
    std::atomic<int> requests = 0;
    // Only the first request is answered. The second is read and left open, and the thread ends
    // when readHead throws at the closed connection.
    const RawServer server([&](RawServer::Socket& socket) {
        while (true) {
            RawServer::readHead(socket);
            if (++requests == 1) RawServer::say(socket, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok");
        }
    });
    const auto connection = client.factory().GetHTTPConnection();
    // Puts the connection into use, so that the next request runs on a kept one. That is where a
    // lost connection would otherwise lead to a second try.
    CHECK(client.ask(*connection, server.address()).body == "ok");
    std::vector<network::HTTPStatusCode> results;
    connection->Submit(server.address(),
                       [&](network::HTTPStatusCode status, auto) { results.push_back(status); });
    // The abort must come after the server has read the request, or it would only stop one that
    // was never sent.
    client.runUntil([&] { return requests == 2; });
    connection->AsyncAbort();
    client.runUntil([&] { return !results.empty(); });
    // Waits one more second for a second callback or a repeated request, which the last two checks
    // would then show.
    client.runUntil([&] { return results.size() > 1; }, std::chrono::seconds(1));
    CHECK(results == std::vector{network::HTTPStatusCode::TransferFailed});
    CHECK(requests == 2);
}
