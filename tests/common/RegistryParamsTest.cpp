#include "common/params/RegistryParams.h"

#include <catch2/catch.hpp>

#include "common/RegKey.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "platform/state/Accounts.h"
#include "platform/state/Registry.h"
#include "support/ActAs.h"
#include "support/TestMachine.h"
#include "text/Text.h"

using common::RegistryParams;
using AccessLevel = common::IParams::AccessLevel;

namespace {

constexpr char agentKey[] = "SOFTWARE\\Veyradesk Remote Support Unattended\\company 1";

std::unique_ptr<RegistryParams> openRegistry(AccessLevel accessLevel = AccessLevel::ReadWrite) {
    return std::make_unique<RegistryParams>(agentKey, std::make_unique<common::Logger>("RegistryParams"),
                                            accessLevel);
}

} // namespace

TEST_CASE("The agent's registry key holds texts") {
    const TestMachine machine;
    const ActAs agent(platform::systemIdentity());
    const auto params = openRegistry();
    CHECK(params->keys().empty());
    CHECK(params->getValue("DeviceName", "default") == "default");
    CHECK(params->removeValue("DeviceName"));

    const std::string longText(5000, 'x');
    REQUIRE(params->setValue("DeviceName", "äöü €"));
    REQUIRE(params->setValue("CompanyToken", longText));
    REQUIRE(params->setValue("GroupId", ""));

    // What other programs keep there in other types is none of our business.
    common::util::RegKey key;
    const DWORD number = 5;
    REQUIRE(RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"Software\\Veyradesk Remote Support Unattended\\company 1", 0,
                          KEY_SET_VALUE, key.receive()) == ERROR_SUCCESS);
    REQUIRE(RegSetValueExW(key.get(), L"Number", 0, REG_DWORD, reinterpret_cast<const BYTE*>(&number),
                           sizeof number) == ERROR_SUCCESS);

    const auto reopened = openRegistry(AccessLevel::ReadOnly);
    CHECK(reopened->keys() == std::set<std::string>{"CompanyToken", "DeviceName", "GroupId"});
    CHECK(reopened->getValue("DeviceName") == "äöü €");
    CHECK(reopened->getValue("CompanyToken") == longText);
    CHECK(reopened->hasValue("GroupId"));
    CHECK_FALSE(reopened->hasValue("Number"));
    CHECK_FALSE(reopened->setValue("DeviceName", "x"));
    CHECK_FALSE(reopened->removeValue("DeviceName"));

    CHECK(params->removeValue("DeviceName"));
    CHECK_FALSE(reopened->hasValue("DeviceName"));
}

TEST_CASE("Nobody opens an agent's registry key while it is new, to read there later") {
    const TestMachine machine;
    const auto anna = platform::putAccount(L"Anna", false).sid;
    const std::string below = std::string(agentKey) + "\\Updates";
    {
        const ActAs agent(platform::systemIdentity());
        // The agent's own key comes with it.
        REQUIRE(
            RegistryParams(below, std::make_unique<common::Logger>("RegistryParams"), AccessLevel::ReadWrite)
                .setValue("CompanyToken", "secret"));
    }
    const ActAs user({anna, 2, false});
    for (const auto& path : {std::string(agentKey), below}) {
        common::util::RegKey key;
        CHECK(RegOpenKeyExW(HKEY_LOCAL_MACHINE, text::toWide(path).c_str(), 0, KEY_QUERY_VALUE,
                            key.receive()) == ERROR_ACCESS_DENIED);
    }
}

TEST_CASE("An agent's token is read by the system and administrators alone") {
    const TestMachine machine;
    const auto anna = platform::putAccount(L"Anna", true).sid;
    {
        const ActAs agent(platform::systemIdentity());
        // Whoever installs agents may have made the key.
        platform::registry::createKey(platform::registry::localMachine, text::toWide(agentKey));
        REQUIRE(openRegistry()->setValue("DeviceToken", "secret"));
        CHECK(openRegistry()->getValue("DeviceToken") == "secret");
    }
    for (const bool isElevated : {false, true}) {
        const ActAs user({anna, 2, isElevated});
        CHECK(openRegistry()->hasValue("DeviceToken") == isElevated);
        CHECK(openRegistry()->keys().empty() != isElevated);
    }
}

TEST_CASE("Only what is to persist goes to the registry") {
    const TestMachine machine;
    const ActAs agent(platform::systemIdentity());
    common::Params params;
    params.addLayer(openRegistry(), 3);
    CHECK_FALSE(params.setValue(param::DeviceToken, "1"));
    CHECK(openRegistry()->keys().empty());
    CHECK(params.setValue(param::DeviceToken, "1", true));
    CHECK(openRegistry()->getValue(param::DeviceToken) == "1");
}
