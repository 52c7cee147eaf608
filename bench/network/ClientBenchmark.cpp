// Measures the client's own network code, compared with libcurl: small requests, and 100 MB in each direction
// with the memory for them. Also measures its WebSocket beside the one of the link to the servers, a
// connection that is kept for later, and the cost of network code that a process does not use.

#include <benchmark/benchmark.h>
#include <curl/curl.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include <boost/asio/steady_timer.hpp>

#include "ProcessFigures.h"
#include "network/NetworkClient.h"
#include "network/websocket/IWebSocket.h"
#include "qt-platform/TestService.h"
#include "support/Built.h"
#include "support/TestPlatform.h"

namespace {

constexpr std::size_t megabyte = 1 << 20;
constexpr int requestCount = 1000;
constexpr std::size_t fileSize = 100 * megabyte;
constexpr int messageCount = 1000;
constexpr std::size_t messageSize = 64'000;

// Accepts all requests, and offers a file of 100 MB.
struct Server {
    Server() {
        trustAuthority();
        std::ofstream(nginx.folder() / "file").close();
        std::filesystem::resize_file(nginx.folder() / "file", fileSize);
    }
    std::string address(const std::string& path) const {
        return "https://localhost:" + std::to_string(nginx.port()) + path;
    }

    const ServerProcess nginx = startNginx(R"(
        keepalive_requests 1000000;
        client_max_body_size 0;
        location /post { return 202; }
        location /file { root FOLDER; }
        location /put { root FOLDER; dav_methods PUT; }
    )");
};

struct Request {
    std::string path;
    std::string method = "GET";
    network::Bytes body = {};
};

// Both clients return the size of the answer plus 1, or 0 after a failure.
class OwnClient : public NetworkClient {
public:
    // Starts the log, as each process of the client does.
    OwnClient() { common::Logger::init("benchmark", common::ILogger::Level::Debug); }
    ~OwnClient() { common::Logger::shutdown(); }

    std::size_t ask(const std::string& url, const Request& what) {
        auto request = _connection->CreateRequest();
        request->SetMethod(what.method);
        request->SetBody(what.body);
        return ask(url, std::move(request));
    }
    std::size_t ask(const std::string& url, std::unique_ptr<network::IHTTPRequest> request) {
        std::optional<std::size_t> size;
        _connection->Submit(url, std::move(request), [&](network::HTTPStatusCode status, auto response) {
            const bool isGood = static_cast<unsigned>(status) / 100 == 2;
            size = isGood ? 1 + response->TakeBody().size() : 0;
        });
        runUntil([&] { return size.has_value(); });
        return size.value_or(0);
    }

private:
    const std::shared_ptr<network::IHTTPConnection> _connection = factory().GetHTTPConnection();
};

class Curl {
public:
    Curl() {
        curl_easy_setopt(_curl, CURLOPT_CAINFO, built("authority/authority.crt").c_str());
        curl_easy_setopt(_curl, CURLOPT_PROXY, "");
        // The client's own code uses HTTP/1.1, too.
        curl_easy_setopt(_curl, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
        curl_easy_setopt(_curl, CURLOPT_HTTPHEADER, _headers);
        curl_easy_setopt(_curl, CURLOPT_WRITEFUNCTION, take);
        curl_easy_setopt(_curl, CURLOPT_WRITEDATA, &_answer);
    }
    ~Curl() {
        curl_easy_cleanup(_curl);
        curl_slist_free_all(_headers);
    }

    std::size_t ask(const std::string& url, const Request& what) {
        _answer = {};
        curl_easy_setopt(_curl, CURLOPT_URL, url.c_str());
        curl_easy_setopt(_curl, CURLOPT_CUSTOMREQUEST, what.method.c_str());
        if (!what.body.empty()) {
            curl_easy_setopt(_curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(what.body.size()));
            // The client's own code also gets a copy of the body.
            curl_easy_setopt(_curl, CURLOPT_COPYPOSTFIELDS, what.body.data());
        }
        long status = 0;
        if (curl_easy_perform(_curl) != CURLE_OK) return 0;
        curl_easy_getinfo(_curl, CURLINFO_RESPONSE_CODE, &status);
        return status / 100 == 2 ? 1 + _answer.size() : 0;
    }

private:
    static std::size_t take(char* data, std::size_t one, std::size_t size, network::Bytes* answer) {
        const auto before = answer->size();
        answer->resize(before + one * size);
        std::copy_n(data, size, reinterpret_cast<char*>(answer->data()) + before);
        return size;
    }

    CURL* const _curl = curl_easy_init();
    // This empty header makes libcurl send the body without asking the server first.
    curl_slist* const _headers = curl_slist_append(nullptr, "Expect:");
    network::Bytes _answer;
};

template <typename Client>
void posts(benchmark::State& state) {
    Client client;
    const Server server;
    const Request request{"/post", "POST", toBytes(std::string(500, 'x'))};
    for (auto _ : state) {
        for (int i = 0; i < requestCount; ++i) {
            if (client.ask(server.address(request.path), request) == 0) return state.SkipWithError("failed");
        }
    }
    state.SetItemsProcessed(state.iterations() * requestCount);
}

template <typename Client>
void transfer(benchmark::State& state, const Request& request, std::size_t expected) {
    Client client;
    const Server server;
    // Opens the connection, so that the measurement does not include it.
    client.ask(server.address("/post"), {"/post"});
    double most = 0;
    for (auto _ : state) {
        std::ofstream("/proc/self/clear_refs") << 5;
        const auto before = memory("VmRSS");
        if (client.ask(server.address(request.path), request) != expected + 1)
            return state.SkipWithError("failed");
        most = std::max(most, memory("VmHWM") - before);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(fileSize));
    state.counters["MB above idle"] = most;
}

template <typename Client>
void download(benchmark::State& state) {
    transfer<Client>(state, {"/file"}, fileSize);
}
template <typename Client>
void upload(benchmark::State& state) {
    Request request{"/put", "PUT", {}};
    request.body.resize(fileSize);
    std::fill(request.body.begin(), request.body.end(), 'x');
    transfer<Client>(state, request, 0);
}

void reportMessages(benchmark::State& state) {
    state.SetBytesProcessed(state.iterations() * messageCount * static_cast<std::int64_t>(messageSize));
}

std::string addressOf(const EchoServer& server) {
    return "ws://127.0.0.1:" + std::to_string(server.port());
}

void frames(benchmark::State& state) {
    OwnClient client;
    // The echo server needs Qt's event loop.
    const RunningPlatform platform;
    const EchoServer server;
    const auto socket = client.factory().CreateWebSocket();
    bool isOpen = false;
    socket->Open(addressOf(server), [&](auto status, const auto&) {
        isOpen = status == network::HTTPStatusCode::SwitchingProtocols;
    });
    if (!client.runUntil([&] { return isOpen; })) return state.SkipWithError("no connection");
    const auto message = toBytes(std::string(messageSize, 'x'));
    std::size_t received = 0;
    std::function<void()> receive = [&] {
        socket->Receive([&](auto code, const auto& payload) {
            received += payload.size();
            if (code == network::ITCPSocket::ErrorCode::NoError) receive();
        });
    };
    receive();
    for (auto _ : state) {
        received = 0;
        for (int i = 0; i < messageCount; ++i) socket->Send(message, [](auto) {});
        client.runUntil([&] { return received == messageCount * messageSize; });
    }
    reportMessages(state);
}

void framesOfServersLink(benchmark::State& state) {
    TestPlatform platform;
    const EchoServer server;
    const auto socket = platform->createWebSocket();
    bool isOpen = false;
    std::size_t received = 0;
    socket->setConnectedHandler([&](auto&&...) { isOpen = true; });
    socket->setBinaryMessageReceivedHandler([&](const auto& message) { received += message.size(); });
    socket->open(addressOf(server));
    platform.runUntil([&] { return isOpen; });
    const std::vector<std::uint8_t> message(messageSize, 'x');
    for (auto _ : state) {
        received = 0;
        for (int i = 0; i < messageCount; ++i) socket->sendBinaryMessage(message);
        platform.runUntil([&] { return received == messageCount * messageSize; });
    }
    reportMessages(state);
}

// With the argument 1, a connection waits for the next request.
void rest(benchmark::State& state) {
    OwnClient client;
    const Server server;
    if (state.range() == 1) client.ask(server.address("/post"), {"/post"});
    // After this time, the log has written its lines.
    client.loop().run_for(std::chrono::seconds(1));
    const auto wakeUps = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_nvcsw;
    };
    for (auto _ : state) {
        const auto before = wakeUps();
        boost::asio::steady_timer end(client.loop(), std::chrono::seconds(10));
        end.async_wait([&](const auto&) { client.loop().stop(); });
        client.loop().run();
        client.loop().restart();
        state.counters["wake-ups"] = static_cast<double>(wakeUps() - before);
    }
}

// Each service process does this at its start. The second function measures the event loop alone.
void start(benchmark::State& state) {
    const TestMachine machine;
    for (auto _ : state) extension::EventLoopEnvironment();
}
void startOfLoopAlone(benchmark::State& state) {
    for (auto _ : state) network::AsyncService();
}

#define COMPARE(...) BENCHMARK(__VA_ARGS__)->UseRealTime()->Unit(benchmark::kMillisecond)
COMPARE(posts<OwnClient>);
COMPARE(posts<Curl>);
COMPARE(download<OwnClient>)->Iterations(5);
COMPARE(download<Curl>)->Iterations(5);
COMPARE(upload<OwnClient>)->Iterations(5);
COMPARE(upload<Curl>)->Iterations(5);
COMPARE(frames);
COMPARE(framesOfServersLink);
COMPARE(rest)->Arg(0)->Arg(1)->Iterations(1);
BENCHMARK(start)->Unit(benchmark::kMicrosecond);
BENCHMARK(startOfLoopAlone)->Unit(benchmark::kMicrosecond);

} // namespace
