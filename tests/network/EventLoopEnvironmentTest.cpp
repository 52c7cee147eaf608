#include "network/EventLoopEnvironment.h"

#include <thread>

#include <catch2/catch.hpp>

#include "common/tasks/AsioMainLoop.h"

using extension::ISettingsStore;

TEST_CASE("a delayed callback runs once, on the thread of the main loop, and not before its time") {
    extension::EventLoopEnvironment environment;
    const auto service = environment.asyncService();
    common::AsioMainLoop loop({service, &service->IoContext()});
    std::vector<std::thread::id> calls;
    const auto start = std::chrono::steady_clock::now();
    environment.postDelayed(100, [&] { calls.push_back(std::this_thread::get_id()); });
    environment.postDelayed(150, [&] { loop.stop(); });
    loop.run();

    CHECK(std::chrono::steady_clock::now() - start >= std::chrono::milliseconds(150));
    CHECK(calls == std::vector{std::this_thread::get_id()});
}

TEST_CASE("handlers that never ran are destroyed uncalled") {
    bool isCalled = false;
    const auto watched = std::make_shared<int>();
    {
        network::AsyncService service;
        service.PostDelayed([watched, &isCalled] { isCalled = true; }, 0);
        CHECK(watched.use_count() == 2);
    }
    CHECK(watched.use_count() == 1);
    CHECK_FALSE(isCalled);
}

TEST_CASE("the two key spaces of the settings store are separate, and there is no third") {
    extension::EventLoopEnvironment environment;
    auto& store = *environment.settingsStore();
    store.setValue(ISettingsStore::Scope::First, "k", "v");
    CHECK(store.getValue(ISettingsStore::Scope::First, "k") == "v");
    CHECK(store.getValue(ISettingsStore::Scope::Second, "k").empty());

    store.setValue(static_cast<ISettingsStore::Scope>(2), "k", "v");
    CHECK(store.getValue(static_cast<ISettingsStore::Scope>(2), "k").empty());

    store.setValue(ISettingsStore::Scope::First, "k", "");
    CHECK_FALSE(store.hasValue(ISettingsStore::Scope::First, "k"));
}
