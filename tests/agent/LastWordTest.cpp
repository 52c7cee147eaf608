#include "agent/LastWord.h"

#include <chrono>
#include <fstream>
#include <optional>

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "platform/machine/SessionChanges.h"
#include "platform/system/TickCount.h"
#include "session/Obedience.h"
#include "session/SignFile.h"
#include "support/OtherClient.h"
#include "support/TestPlatform.h"
#include "system/AgentPrograms.h"
#include "system/Sessions.h"
#include "text/Text.h"

using consent::CustomersWord;
using consent::No;
using namespace std::chrono_literals;

TEST_CASE(
    "A no holds for the agent's next session as long as who said it can be there, in whichever client") {
    TestPlatform platform;
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    common::JsonFileParams values((platform.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const CustomersWord word;
    REQUIRE(word.keepRoom());
    word.forget();
    const bool isHere = GENERATE(true, false);
    // By another client, and they only watch.
    enum Help { None, There, JustGone, OwnApplication };
    const auto [age, rest, help, isKept] = GENERATE(
        table<std::chrono::seconds, std::chrono::seconds, Help, bool>({{9min, 1h, None, true},
                                                                       {1h, 1h, None, false},
                                                                       {1h, 9min, None, true},
                                                                       {1h, 1h, There, true},
                                                                       {1h, 1h, JustGone, true},
                                                                       {1h, 1h, OwnApplication, true}}));
    std::optional<OtherClient> client;
    if (help != None) client.emplace(platform.folder() / "client");
    if (help == OwnApplication) {
        const auto folder = client->program.parent_path();
        std::ofstream(folder / "mandatory.json") << R"({"Salt":"own"})";
        std::ofstream(folder / "params.json") << R"({"Salt":"own","Offline":"1"})";
        std::ofstream(folder / "unattended.json") << "{}";
    }
    // By a way that touches neither mouse nor keys: nothing has touched them here.
    const auto said = CustomersWord::Time::clock::now() - age;
    if (isHere) consent::Noes().add(No::Paused, said);
    const auto lastTouch = GetTickCount64() - std::chrono::milliseconds(rest).count();
    solvane::unattended::LastWord last(*queue, values, [&] { return lastTouch; });
    // While it waits for the next session.
    if (!isHere) consent::Noes().add(No::Elsewhere, said);
    if (help == JustGone) client.reset();
    last.heedOthers();
    CHECK(word.hasRefusedAnybody() == isKept);
    word.forget();
}

TEST_CASE("A no that somebody says at a remote desktop counts here, too") {
    TestPlatform platform;
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    common::JsonFileParams values((platform.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    REQUIRE(platform::signIn(platform::putAccount(L"Bertha", false), true));
    solvane::unattended::LastWord last(*queue, values, &common::wts::GetLastRemoteTick);
    const auto user = common::wts::GetRemoteUserNames().at(0);
    const auto word = CustomersWord::of(text::toUtf8(user));
    // She has never sat here.
    const auto folders = common::util::usersFoldersIn(common::util::getModuleDirectory(), user);
    const consent::Noes clicks(folders.ofWindows);
    REQUIRE(clicks.keepRoom());
    clicks.add(No::Elsewhere, CustomersWord::Time::clock::now() - 1h);
    last.heedOthers();
    CHECK(word.hasRefusedAnybody());
    for (const auto& folder : {folders.ofWindows, folders.ofService}) std::filesystem::remove_all(folder);
}

TEST_CASE("A no outlives the agent whose technician it was for") {
    TestPlatform platform;
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    common::JsonFileParams values((platform.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    std::filesystem::create_directories(common::util::agentsFolder());
    const bool isRemoved = GENERATE(false, true);
    platform::noteMachineStart();
    if (isRemoved) {
        solvane::service::lastRefusal().set();
        // Also when the computer has been started since.
        const auto sign = common::util::agentsFolder() / ".refused";
        std::filesystem::last_write_time(sign, std::filesystem::last_write_time(sign) - 1min);
    }
    const solvane::unattended::LastWord next(*queue, values, [] { return GetTickCount64(); });
    common::SessionStore store(values, common::SessionStore::Content::Consent);
    CHECK(consent::Answers(store.content(), false).hasRefused() == isRemoved);
    store.content().clear();
}

TEST_CASE("A no counts here although nobody was left who could tell it") {
    TestPlatform platform;
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    common::JsonFileParams values((platform.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const auto noes = solvane::service::Obedience::noesOfWhoHasLeft();
    std::filesystem::create_directories(noes.folder());
    const auto isOld = GENERATE(false, true);
    noes.add(No::Elsewhere, CustomersWord::Time::clock::now() - (isOld ? 1h : 1min));
    const solvane::unattended::LastWord last(*queue, values, [] { return GetTickCount64(); });
    common::SessionStore store(values, common::SessionStore::Content::Consent);
    CHECK(consent::Answers(store.content(), false).hasRefused() != isOld);
    store.content().clear();
}
