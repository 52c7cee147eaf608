/*
 * Checks two conversions against tables: addresses to those of a WebSocket, and TLS error numbers
 * to Qt's and back.
 */
#include "qt-platform/QtAddress.h"

#include <catch2/catch.hpp>

#include "qt-platform/QtSslErrors.h"

TEST_CASE("A WebSocket's address may be that of a website") {
    const auto [address, opened] = GENERATE(table<std::string, std::string>({
        {"https://host.test/a?b=c", "wss://host.test/a?b=c"},
        {"HTTPS://host.test/", "wss://host.test/"},
        {"wss://host.test:1/", "wss://host.test:1/"},
        {"https://host.test/?next=https://a.test", "wss://host.test/?next=wss://a.test"},
    }));
    CHECK(toWebSocketUrl(address).toString().toStdString() == opened);
}

// 36 is the last number known here; 37 gives -1 in both directions.
TEST_CASE("TLS errors keep their numbers, and unknown ones have none") {
    const auto [number, qtNumber] =
        GENERATE(table<int, int>({{0, 0}, {22, 22}, {36, 36}, {37, -1}, {-1, -1}}));
    CHECK(toQSslError(static_cast<SslError::ErrorCode>(number)) == qtNumber);
    CHECK(static_cast<int>(fromQSslError(QSslError(static_cast<QSslError::SslError>(number)))) == qtNumber);
}
