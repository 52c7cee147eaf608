/*
 * Lets a test send HTTP requests as if the calls were blocking. ask submits a request and turns
 * the event loop through runUntil until the callback has filled in the answer. Tests also call
 * runUntil alone, to wait for something else or to let time pass.
 */
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>

#include "network/EventLoopEnvironment.h"
#include "network/INetworkFactory.h"
#include "network/http/IHTTPConnection.h"
#include "support/TestMachine.h"

// The client's own network code on a new simulated machine. The test runs the event loop.
class NetworkClient {
public:
    struct Answer {
        // 0 without an answer in time.
        unsigned status = 0;
        std::string body;
        std::unique_ptr<network::IHTTPResponse> response;
    };
    using Prepare = std::function<void(network::IHTTPRequest&)>;

    extension::IEnvironment& environment() { return _environment; }
    network::INetworkFactory& factory() { return *_environment.networkFactory(); }
    boost::asio::io_context& loop() { return _environment.asyncService()->IoContext(); }

    // Handles at most one event between two checks and waits up to 20 ms for it, so a condition
    // that a server's thread changes is noticed too. The result is the condition's last state,
    // even after the limit.
    template <typename Condition>
    bool runUntil(const Condition& condition, std::chrono::seconds limit = std::chrono::seconds(40)) {
        const auto end = std::chrono::steady_clock::now() + limit;
        while (!condition() && std::chrono::steady_clock::now() < end)
            loop().run_one_for(std::chrono::milliseconds(20));
        return condition();
    }

    Answer ask(network::IHTTPConnection& connection, const std::string& url, const Prepare& prepare = {}) {
        auto request = connection.CreateRequest();
        if (prepare) prepare(*request);
        std::optional<Answer> answer;
        connection.Submit(url, std::move(request), [&](network::HTTPStatusCode status, auto response) {
            answer.emplace();
            answer->status = static_cast<unsigned>(status);
            // Without a response only the status is set, and body and response stay empty.
            if (!response) return;
            const auto body = response->TakeBody();
            answer->body.assign(body.begin(), body.end());
            answer->response = std::move(response);
        });
        if (!runUntil([&] { return answer.has_value(); })) throw std::runtime_error("no answer to " + url);
        return std::move(*answer);
    }
    Answer ask(const std::string& url, const Prepare& prepare = {}) {
        return ask(*factory().GetHTTPConnection(), url, prepare);
    }

private:
    // Declared first, so the machine exists before the environment and outlives it.
    const TestMachine _machine;
    extension::EventLoopEnvironment _environment;
};

inline core::NonInitializingBuffer<unsigned char> toBytes(const std::string& text) {
    const auto bytes = reinterpret_cast<const unsigned char*>(text.data());
    return {bytes, bytes + text.size()};
}
