#include "system/SessionStore.h"

#include <filesystem>

#include <catch2/catch.hpp>

#include "common/Folders.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "support/TestMachine.h"
#include "windows.h"

using common::SessionStore;

TEST_CASE("What the customer has written outlives a later write that fails, and an answer does not") {
    const TestMachine machine;
    common::ComputerParams params;
    params.setValue(param::HostId, "host");
    params.setValue(param::Salt, "salt");
    params.setValue(param::LastEventId, "5");
    const auto folder = common::util::getModuleDirectory();
    constexpr struct {
        SessionStore::Content content;
        const char* name;
        bool isKept;
    } stores[] = {
        {SessionStore::Content::Answers, "session-service.json", false},
        {SessionStore::Content::Chat, "session-chat.json", true},
    };
    for (const auto& [content, name, isKept] : stores) {
        INFO(name);
        const auto path = folder / name;
        {
            SessionStore store(params, content);
            REQUIRE(store.content().setValue("Earlier", "1"));
            // What no longer can be written: somebody has the name under which it begins.
            const auto unfinished = path.string() + ".new";
            std::filesystem::create_directory(unfinished);
            CHECK_FALSE(store.content().setValue("Later", "1"));
            std::filesystem::remove(unfinished);
        }
        SessionStore next(params, content);
        CHECK(next.content().hasValue("Earlier") == isKept);
        CHECK(next.content().hasValue(SessionStore::lostKey) != isKept);
        next.content().clear();
    }
}

TEST_CASE("A session that is under way and has no answers has lost them") {
    const TestMachine machine;
    common::ComputerParams params;
    const auto isLost = [&] {
        SessionStore store(params, SessionStore::Content::Answers);
        return store.content().hasValue(SessionStore::lostKey);
    };
    SessionStore::remove();
    CHECK_FALSE(isLost());
    params.setValue(param::LastEventId, "5");
    CHECK(isLost());
    SessionStore::remove();
}
