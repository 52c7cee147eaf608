#include "qt-platform/Address.h"

#include <catch2/catch.hpp>

#include "qt-platform/QtAddress.h"
#include "qt-platform/QtSslErrors.h"

// The test deployment allows what ends in ".0.0.1" or ".test".
TEST_CASE("A session is opened with the service's own hosts only") {
    const auto [address, isAllowed] = GENERATE(table<std::string, bool>({
        {"wss://127.0.0.1:8443/path?url=https://evil.example/", true},
        {"https://127.0.0.1", true},
        {"wss://evil.example/.0.0.1", false},
        {"wss://evil.example?.0.0.1", false},
        {"wss://127.0.0.1.evil.example/", false},
        // One reader finds the service in these, and another connects to somebody else.
        {"wss://127.0.0.1:p@evil.example/", false},
        {"wss://127.0.0.1\\@evil.example/", false},
        {"wss://evil.example\\.0.0.1/", false},
        {"wss://evil.example#@127.0.0.1/", false},
        {"wss://user@127.0.0.1/", false},
        {"wss://2130706433/", false},
        {"//127.0.0.1/", false},
        {"127.0.0.1", false},
        {"", false},
    }));
    CAPTURE(address);
    CHECK(isAllowedAddress(address) == isAllowed);
}

TEST_CASE("A WebSocket's address may be that of a website") {
    const auto [address, opened] = GENERATE(table<std::string, std::string>({
        {"https://host.test/a?b=c", "wss://host.test/a?b=c"},
        {"HTTPS://host.test/", "wss://host.test/"},
        {"wss://host.test:1/", "wss://host.test:1/"},
        {"https://host.test/?next=https://a.test", "wss://host.test/?next=wss://a.test"},
    }));
    CHECK(toWebSocketUrl(address).toString().toStdString() == opened);
}

TEST_CASE("TLS errors keep their numbers, and unknown ones have none") {
    const auto [number, qtNumber] =
        GENERATE(table<int, int>({{0, 0}, {22, 22}, {36, 36}, {37, -1}, {-1, -1}}));
    CHECK(toQSslError(static_cast<SslError::ErrorCode>(number)) == qtNumber);
    CHECK(static_cast<int>(fromQSslError(QSslError(static_cast<QSslError::SslError>(number)))) == qtNumber);
}
