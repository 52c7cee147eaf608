#include "system/AutologonCredentials.h"

#include <catch2/catch.hpp>

#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "support/TestMachine.h"
#include "system/SystemInformation.h"
#include "text/Base64.h"

using common::AutologonCredentials;

namespace {

using Texts = std::vector<std::wstring>;

Texts textsOf(const AutologonCredentials& credentials) {
    Texts texts;
    for (const auto& entry : credentials.all()) texts.push_back(entry.user + L' ' + entry.password);
    return texts;
}

} // namespace

TEST_CASE("Each user has a password of their own, also one that a former agent has kept") {
    const TestMachine machine;
    common::ComputerParams params;
    const auto store = common::createSafeStore(params);
    store->setValue("Username", common::util::base64Encode(L"VM\\anna"));
    store->setValue("Password", common::util::base64Encode(L"Sesam"));
    store->setValue("CredentialsStored", "1");

    AutologonCredentials credentials(*store);
    CHECK(credentials.welcome(L"VM\\anna"));
    CHECK_FALSE(credentials.welcome(L"OFFICE\\anna"));
    credentials.keep(L"OFFICE\\anna", L"Gr\u00fc\u00dfe");
    CHECK(textsOf(credentials) == Texts{L"OFFICE\\anna Gr\u00fc\u00dfe", L"VM\\anna Sesam"});
    CHECK(credentials.welcome(L"VM\\anna"));
    CHECK(textsOf(credentials) == Texts{L"VM\\anna Sesam", L"OFFICE\\anna Gr\u00fc\u00dfe"});
    credentials.keep(L"OFFICE\\anna", L"new");
    credentials.forget(L"VM\\anna");
    CHECK(textsOf(credentials) == Texts{L"OFFICE\\anna new"});
    credentials.forget(L"OFFICE\\anna");
    CHECK(textsOf(credentials).empty());
}

TEST_CASE("The tools program gets one user's name and password, and nothing else of the store") {
    const TestMachine machine;
    common::ComputerParams params;
    params.setValue(param::HostId, common::computeHostId());
    params.setValue(param::Salt, "salt");
    params.setValue(param::Encrypted, AutologonCredentials::seal({L"VM\\anna", L"Sesam"}, "salt"));
    const auto store = common::createSafeStore(params);
    CHECK(store->keys() == std::set<std::string>{"CredentialsStored", "Password", "Username"});
    CHECK(textsOf(AutologonCredentials(*store)) == Texts{L"VM\\anna Sesam"});
}
