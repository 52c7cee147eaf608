#include <catch2/catch.hpp>
#include <cstdlib>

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
