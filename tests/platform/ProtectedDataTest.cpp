/*
 * Checks who can read protected data again: only the same account on the same machine with the
 * same entropy, unless the data was protected for the whole machine. Both directions go through
 * one template, which turns the Windows buffers into strings and a failure into an empty optional.
 * The account changes while an ActAs object lives, and a second TestMachine takes the place of the
 * first.
 */
#include <catch2/catch.hpp>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "dpapi.h"
#include "support/ActAs.h"
#include "support/TestMachine.h"

namespace {

// Points into the text without a copy, so the text must outlive the blob.
DATA_BLOB blobOf(const std::string& text) {
    return {static_cast<DWORD>(text.size()), reinterpret_cast<BYTE*>(const_cast<char*>(text.data()))};
}

// The second parameter has another type in each of the two functions, but a null pointer fits
// both. The call allocates the output, which is freed here after the copy.
template <typename Call>
std::optional<std::string> convert(Call call, const std::string& text, const std::string& entropy,
                                   DWORD flags = 0) {
    const auto data = blobOf(text);
    const auto key = blobOf(entropy);
    DATA_BLOB output{};
    if (!call(&data, nullptr, &key, nullptr, nullptr, flags, &output)) return std::nullopt;
    std::string result(reinterpret_cast<char*>(output.pbData), output.cbData);
    LocalFree(output.pbData);
    return result;
}

std::string protect(const std::string& text, const std::string& entropy) {
    const auto result = convert(CryptProtectData, text, entropy);
    REQUIRE(result);
    return *result;
}

std::optional<std::string> unprotect(const std::string& data, const std::string& entropy) {
    return convert(CryptUnprotectData, data, entropy);
}

} // namespace

TEST_CASE("protected data comes back with the same entropy only") {
    const TestMachine machine;
    // Runs the whole case once for each of the three texts.
    const auto text = GENERATE(std::string("a secret"), std::string(), std::string(100000, 'x'));
    const auto data = protect(text, "entropy");
    CHECK(unprotect(data, "entropy") == text);
    CHECK_FALSE(unprotect(data, "other"));
    CHECK_FALSE(unprotect(data, ""));
    // An empty text is found in any string, so it is left out of this check.
    CHECK((text.empty() || data.find(text) == std::string::npos));
    CHECK(protect(text, "entropy") != data);
}

TEST_CASE("one changed or missing byte spoils protected data") {
    const TestMachine machine;
    const auto data = protect("a secret", "entropy");
    for (std::size_t i = 0; i < data.size(); ++i) {
        auto changed = data;
        // Flips one bit, another one in each following byte: bit 0 in byte 0, bit 1 in byte 9.
        changed[i] ^= 1 << i % 8;
        REQUIRE_FALSE(unprotect(changed, "entropy"));
        REQUIRE(GetLastError() == ERROR_INVALID_DATA);
        REQUIRE_FALSE(unprotect(data.substr(0, i), "entropy"));
    }
}

TEST_CASE("another account or another machine cannot read protected data") {
    const TestMachine machine;
    const auto data = protect("a secret", "entropy");
    {
        const ActAs services(platform::systemIdentity());
        CHECK_FALSE(unprotect(data, "entropy"));
        // Gives this account a key of its own, so that the next failure does not come from a
        // missing key.
        protect("its own", "entropy");
        CHECK_FALSE(unprotect(data, "entropy"));
    }
    CHECK(unprotect(data, "entropy") == "a secret");

    const TestMachine other;
    CHECK_FALSE(unprotect(data, "entropy"));
    protect("its own", "entropy");
    CHECK_FALSE(unprotect(data, "entropy"));
}

TEST_CASE("what is protected for the machine, each of its accounts can read") {
    const TestMachine machine;
    // Only protecting takes the flag. The data itself must tell later that it is for the machine.
    const auto data = convert(CryptProtectData, "a secret", "entropy", CRYPTPROTECT_LOCAL_MACHINE);
    REQUIRE(data);
    CHECK(unprotect(*data, "entropy") == "a secret");
    {
        const ActAs services(platform::systemIdentity());
        CHECK(unprotect(*data, "entropy") == "a secret");
    }
    const TestMachine other;
    CHECK_FALSE(unprotect(*data, "entropy"));
}

TEST_CASE("processes that need an account's first key at the same time get the same key") {
    for (int round = 0; round < 20; ++round) {
        const TestMachine machine;
        // The vector has its full size before the threads start, so their references stay valid
        // and each writes to its own element.
        std::vector<std::string> data(8);
        std::vector<std::thread> threads;
        for (auto& result : data) {
            threads.emplace_back([&] { result = convert(CryptProtectData, "a secret", "").value_or(""); });
        }
        for (auto& thread : threads) thread.join();
        // If two threads had made different keys, the data of one of them could not be read now.
        for (const auto& result : data) REQUIRE(unprotect(result, "") == "a secret");

        // There is one key that only its owner can read, and no temporary files.
        int keys = 0;
        for (const auto& key : std::filesystem::directory_iterator(machine.folder() / "keys")) {
            ++keys;
            using std::filesystem::perms;
            CHECK((key.status().permissions() & perms::mask) == (perms::owner_read | perms::owner_write));
        }
        CHECK(keys == 1);
    }
}
