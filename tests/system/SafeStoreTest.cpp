#include "system/ISafeStore.h"

#include <catch2/catch.hpp>
#include <fstream>
#include <iterator>
#include <optional>

#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "ntsecapi.h"
#include "support/ActAs.h"
#include "support/TestMachine.h"

using common::createSafeStore;
using common::IParams;

namespace {

// An installation's parameters, in a file as always.
struct Installation {
    TestMachine machine;
    std::filesystem::path file = machine.folder() / "params.json";
    common::JsonFileParams params{file.wstring(), IParams::AccessLevel::ReadWrite};

    Installation() {
        params.setValue(param::HostId, "host");
        params.setValue(param::Salt, "salt");
    }

    std::string content() const {
        std::ifstream stream(file);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
};

LSA_UNICODE_STRING stringOf(std::wstring& text) {
    const auto size = static_cast<WORD>(text.size() * sizeof(wchar_t));
    return {size, size, text.data()};
}

// What an older installation with the same salt has left.
struct LegacySecret {
    std::wstring name = L"SafeStoreWinKeysalt";
    LSA_UNICODE_STRING key = stringOf(name);
    LSA_HANDLE policy = nullptr;

    LegacySecret() {
        REQUIRE(LsaOpenPolicy(nullptr, nullptr, POLICY_CREATE_SECRET | POLICY_GET_PRIVATE_INFORMATION,
                              &policy) == STATUS_SUCCESS);
        std::wstring json = LR"({"token":"Gr\u00fc\u00dfe"})";
        const auto data = stringOf(json);
        REQUIRE(LsaStorePrivateData(policy, &key, &data) == STATUS_SUCCESS);
    }
    ~LegacySecret() { LsaClose(policy); }

    bool exists() const {
        LSA_UNICODE_STRING* data = nullptr;
        const bool found = LsaRetrievePrivateData(policy, &key, &data) == STATUS_SUCCESS;
        LsaFreeMemory(data);
        return found;
    }
};

} // namespace

TEST_CASE("what the store keeps is readable through it only") {
    Installation installation;
    const auto store = createSafeStore(installation.params);
    REQUIRE(store->setValue("token", "MySecret"));
    REQUIRE(store->setValue("other", "\"quoted\" \xC3\xBC"));

    CHECK(createSafeStore(installation.params)->getValue("token") == "MySecret");
    CHECK(store->getValue("other") == "\"quoted\" \xC3\xBC");
    CHECK(store->getValue("missing", "default") == "default");
    CHECK(store->keys() == std::set<std::string>{"other", "token"});
    CHECK(store->dump() == "other: ***\ntoken: ***\n");
    CHECK(installation.params.hasValue(param::Encrypted));
    CHECK(installation.content().find("MySecret") == std::string::npos);
    CHECK(installation.content().find("token") == std::string::npos);
}

TEST_CASE("removing the last key removes the cipher text") {
    Installation installation;
    const auto store = createSafeStore(installation.params);
    store->setValue("one", "1");
    store->setValue("two", "2");
    const auto encrypted = installation.params.getValue(param::Encrypted);

    CHECK_FALSE(store->removeValue("three"));
    CHECK(installation.params.getValue(param::Encrypted) == encrypted);
    CHECK(store->removeValue("one"));
    CHECK_FALSE(store->hasValue("one"));
    CHECK(store->hasValue("two"));
    CHECK(store->removeValue("two"));
    CHECK_FALSE(installation.params.hasValue(param::Encrypted));

    store->setValue("three", "3");
    CHECK(store->clear());
    CHECK_FALSE(installation.params.hasValue(param::Encrypted));
}

TEST_CASE("on another computer, for another account or when damaged the store is empty and usable") {
    Installation installation;
    createSafeStore(installation.params)->setValue("token", "MySecret");
    std::optional<ActAs> services;
    SECTION("another computer") {
        installation.params.setValue(param::HostId, "another");
    }
    SECTION("another salt") {
        installation.params.setValue(param::Salt, "another");
    }
    SECTION("another account") {
        services.emplace(platform::systemIdentity());
    }
    SECTION("damaged") {
        installation.params.setValue(param::Encrypted, "no Base64!");
    }

    const auto store = createSafeStore(installation.params);
    CHECK(store->getValue("token", "default") == "default");
    CHECK(store->setValue("new", "1"));
    CHECK(store->keys() == std::set<std::string>{"new"});
}

TEST_CASE("a failed write reports it and keeps the old content") {
    Installation installation;
    const auto store = createSafeStore(installation.params);
    REQUIRE(store->setValue("token", "old"));
    const auto encrypted = installation.params.getValue(param::Encrypted);

    // The account's key is out of reach for a while.
    const auto keys = installation.machine.folder() / "keys";
    std::filesystem::rename(keys, installation.machine.folder() / "away");
    std::ofstream(keys) << "no folder";
    CHECK_FALSE(store->setValue("token", "new"));
    CHECK(installation.params.getValue(param::Encrypted) == encrypted);

    std::filesystem::remove(keys);
    std::filesystem::rename(installation.machine.folder() / "away", keys);
    CHECK(store->getValue("token") == "old");

    common::JsonFileParams readOnly(installation.file.wstring(), IParams::AccessLevel::ReadOnly);
    CHECK_FALSE(createSafeStore(readOnly)->setValue("token", "new"));
    CHECK_FALSE(createSafeStore(readOnly)->clear());
}

TEST_CASE("the secret of an older installation moves into the parameters") {
    Installation installation;
    const ActAs services(platform::systemIdentity());
    const LegacySecret legacy;
    REQUIRE(legacy.exists());

    SECTION("and goes once the new one is there") {
        CHECK(createSafeStore(installation.params)->getValue("token") == "Gr\u00fc\u00dfe");
        CHECK(installation.params.hasValue(param::Encrypted));
        CHECK_FALSE(legacy.exists());
        CHECK(createSafeStore(installation.params)->hasValue("token"));
    }
    SECTION("and stays while the new one cannot be written") {
        common::JsonFileParams readOnly(installation.file.wstring(), IParams::AccessLevel::ReadOnly);
        CHECK(createSafeStore(readOnly)->hasValue("token"));
        CHECK(legacy.exists());
    }
}

TEST_CASE("only an administrator opens the machine's private data") {
    const TestMachine machine;
    LSA_HANDLE policy = nullptr;
    CHECK(LsaOpenPolicy(nullptr, nullptr, POLICY_GET_PRIVATE_INFORMATION, &policy) == STATUS_ACCESS_DENIED);
}
