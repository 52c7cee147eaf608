#include "system/CredentialStorage.h"

#include <catch2/catch.hpp>
#include <cstring>
#include <fstream>
#include <iterator>

#include "common/Folders.h"
#include "support/ActAs.h"
#include "support/TestMachine.h"
#include "wincred.h"

using common::credentialstorage::CredentialStorage;

namespace {

struct Loaded {
    bool found;
    std::wstring user = L"untouched";
    std::wstring secret = L"untouched";

    explicit Loaded(const std::wstring& target) { found = CredentialStorage().load(target, user, secret); }
};

} // namespace

TEST_CASE("a credential is found under its target and replaced there") {
    const TestMachine machine;
    CredentialStorage storage;
    REQUIRE(storage.save(L"proxy", L"Gr\u00e9ta", L"p\u00e4ss\U0001F511"));
    REQUIRE(storage.save(L"other", L"Otto", L"word"));
    const Loaded first(L"proxy");
    CHECK(first.found);
    CHECK(first.user == L"Gr\u00e9ta");
    CHECK(first.secret == L"p\u00e4ss\U0001F511");

    REQUIRE(storage.save(L"proxy", L"Hugo", L"new"));
    CHECK(Loaded(L"proxy").user == L"Hugo");
    CHECK(Loaded(L"proxy").secret == L"new");
    CHECK(Loaded(L"other").secret == L"word");
}

TEST_CASE("an absent or incomplete credential leaves the outputs alone") {
    const TestMachine machine;
    REQUIRE(CredentialStorage().save(L"empty", L"user", L""));
    const auto target = GENERATE(L"empty", L"missing");
    const Loaded loaded(target);
    CHECK_FALSE(loaded.found);
    CHECK(loaded.user == L"untouched");
    CHECK(loaded.secret == L"untouched");
}

TEST_CASE("a secret is stored as UTF-16 without a terminator") {
    const TestMachine machine;
    REQUIRE(CredentialStorage().save(L"proxy", L"user", L"12\u00e445"));
    CREDENTIALW* credential = nullptr;
    REQUIRE(CredReadW(L"proxy", CRED_TYPE_GENERIC, 0, &credential));
    REQUIRE(credential->CredentialBlobSize == 10);
    CHECK(std::memcmp(credential->CredentialBlob, u"12\u00e445", 10) == 0);
    CHECK(std::wstring(credential->TargetName) == L"proxy");
    CredFree(credential);
}

TEST_CASE("what a service keeps goes with its installation, and what an earlier version has kept is found") {
    const TestMachine machine;
    const ActAs services(platform::systemIdentity());
    const auto file = common::util::getServiceFolder() / "credentials.json";
    std::filesystem::remove(file);
    wchar_t user[] = L"anna", target[] = L"proxy";
    char16_t secret[] = u"geheim";
    CREDENTIALW earlier{};
    earlier.Type = CRED_TYPE_GENERIC;
    earlier.Persist = CRED_PERSIST_LOCAL_MACHINE;
    earlier.TargetName = target;
    earlier.UserName = user;
    earlier.CredentialBlob = reinterpret_cast<BYTE*>(secret);
    earlier.CredentialBlobSize = sizeof(secret) - sizeof(*secret);
    const bool isEarlier = GENERATE(true, false);
    REQUIRE((isEarlier ? CredWriteW(&earlier, 0) != 0 : CredentialStorage().save(target, user, L"geheim")));
    const Loaded loaded(target);
    CHECK(loaded.user == user);
    CHECK(loaded.secret == L"geheim");
    std::filesystem::remove(file);
    CHECK(Loaded(target).found == isEarlier);
}

TEST_CASE("credentials belong to one account and lie nowhere in the clear") {
    const TestMachine machine;
    REQUIRE(CredentialStorage().save(L"proxy", L"SomeUser", L"SomeSecret"));
    {
        const ActAs services(platform::systemIdentity());
        CHECK_FALSE(Loaded(L"proxy").found);
    }
    CHECK(Loaded(L"proxy").found);

    int files = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(machine.folder())) {
        if (!entry.is_regular_file()) continue;
        ++files;
        std::ifstream file(entry.path(), std::ios::binary);
        std::string content{std::istreambuf_iterator<char>(file), {}};
        // As UTF-8, and as UTF-16 or wider once the zeros are gone.
        content.erase(std::remove(content.begin(), content.end(), '\0'), content.end());
        INFO(entry.path());
        CHECK(content.find("SomeSecret") == std::string::npos);
        CHECK(content.find("SomeUser") == std::string::npos);
    }
    CHECK(files > 1);
}
