#include <catch2/catch.hpp>
#include <cstdlib>
#include <string>

#include "common/AllowedHosts.h"
#include "common/messages/Languages.h"

TEST_CASE("Only hosts below a domain of the service are allowed") {
    struct Case {
        std::string_view host;
        bool allowed;
    };
    const auto [host, allowed] = GENERATE(values<Case>({{"127.0.0.1", true},
                                                        {"0.0.1", false},
                                                        {"127.0.0.10", false},
                                                        {"127.0.0.1.example", false},
                                                        {"127.0.0.1:8443", false},
                                                        {"", false}}));
    INFO(host);
    CHECK(common::isAllowedHost(host) == allowed);
}

TEST_CASE("An address is the service's own by its host, and by TLS") {
    const auto [address, isOurs] = GENERATE(table<std::string, bool>({
        {"wss://127.0.0.1:8443/path?url=https://evil.example/", true},
        {"https://127.0.0.1", true},
        {"HTTPS://host.test:1?a", true},
        {"http://127.0.0.1/", false},
        {"ws://127.0.0.1/", false},
        {"file://127.0.0.1/", false},
        {"wss://evil.example/.0.0.1", false},
        {"wss://evil.example?.0.0.1", false},
        {"wss://127.0.0.1.evil.example/", false},
        // One reader finds the service in these, and another connects to somebody else.
        {"wss://127.0.0.1:p@evil.example/", false},
        {"wss://127.0.0.1\\@evil.example/", false},
        {"wss://evil.example\\.0.0.1/", false},
        {"wss://evil.example#@127.0.0.1/", false},
        {"wss://user@127.0.0.1/", false},
        {"wss://127.0.0.1:1@evil.example/", false},
        {"wss://2130706433/", false},
        {"//127.0.0.1/", false},
        {"127.0.0.1", false},
        {"", false},
    }));
    CAPTURE(address);
    CHECK(common::isServiceAddress(address) == isOurs);
}

TEST_CASE("The language of the client's texts follows the locale") {
    struct Case {
        const char* locale;
        std::string_view language;
    };
    const auto [locale, language] = GENERATE(values<Case>({{"pt_BR.UTF-8", "pt-br"},
                                                           {"pt_PT.UTF-8", ""},
                                                           {"de_AT.UTF-8@euro", "de"},
                                                           {"fr_SN", "fr"},
                                                           {"it", "it"},
                                                           {"hu_HU.UTF-8", ""},
                                                           {"C", "en"},
                                                           {"garbage\xFF", ""}}));
    INFO(locale);
    setenv("LC_ALL", locale, 1);
    CHECK(common::getThreadLocaleName() == language);
}
