#include "session/DirectFoundationLogSender.h"

#include <catch2/catch.hpp>

#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "network/NetworkClient.h"
#include "network/RawServer.h"
#include "support/ServerProcess.h"

using solvane::service::DirectFoundationLogSender;

TEST_CASE("While the monitoring server takes its time, the latest events wait for it") {
    NetworkClient client;
    std::atomic<bool> mayAnswer = false;
    std::mutex mutex;
    std::vector<std::string> requests;
    const auto count = [&] {
        const std::lock_guard lock(mutex);
        return requests.size();
    };
    const RawServer server([&](RawServer::Socket& socket) {
        while (true) {
            auto request = RawServer::readHead(socket);
            {
                const std::lock_guard lock(mutex);
                requests.push_back(std::move(request));
            }
            while (!mayAnswer) std::this_thread::sleep_for(std::chrono::milliseconds(5));
            RawServer::say(socket, "HTTP/1.1 202 Accepted\r\nContent-Length: 0\r\n\r\n");
        }
    });
    trustAuthority();
    const auto front =
        startNginx("location / { proxy_http_version 1.1; proxy_pass " + server.address() + "; }");
    common::Params params;
    auto values = std::make_unique<common::ComputerParams>();
    values->setValue(param::MonitoringUrl, "https://127.0.0.1:" + std::to_string(front.port()));
    values->setValue(param::MonitoringApiKey, "4711");
    params.addLayer(std::move(values), 0);
    const auto scheduler = common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"),
                                                            std::chrono::milliseconds(1));
    auto sender = std::make_unique<DirectFoundationLogSender>(client.environment(), params,
                                                              scheduler->createTaskQueue("test"));
    for (int i = 0; i < 60; ++i) {
        sender->send("event " + std::to_string(i) + R"( {"sensitive":"geheim"})");
    }
    client.runUntil([&] { return count() == 1; });
    mayAnswer = true;
    client.runUntil([&] { return count() == 51; });

    const auto first = requests.front();
    CHECK(first.find("POST /api/sendEventsV2 HTTP/1.1\r\n") == 0);
    CHECK(first.find("\r\nAuthorization: API-KEY 4711\r\n") != std::string::npos);
    CHECK(first.find("event 0 ***") != std::string::npos);
    REQUIRE(requests.size() == 51);
    for (std::size_t i = 1; i < requests.size(); ++i)
        CHECK(requests[i].find("event " + std::to_string(i + 9) + " ***") != std::string::npos);

    // An answer may come when nobody waits for it any more.
    mayAnswer = false;
    sender->send("last");
    client.runUntil([&] { return count() == 52; });
    sender = nullptr;
    mayAnswer = true;
    client.runUntil([] { return false; }, std::chrono::seconds(1));
}
