#include "network/URL.h"

#include <catch2/catch.hpp>

#include "network/http/Redirect.h"

using network::URL;

TEST_CASE("An address is read into its parts, or refused") {
    struct Case {
        std::string text;
        bool isAddress;
        std::string scheme;
        std::string host;
        std::uint32_t port;
        std::string path;
        URL::Query query;
        std::string fragment;
    };
    const auto expected = GENERATE(values<Case>({
        {"wss://Host.test", true, "wss", "Host.test", 0, "", {}, ""},
        {"https://h:8443/a%20b/%?q=%41%e9&r&s=a+b#f?",
         true,
         "https",
         "h",
         8443,
         "/a%20b/%",
         {{"q", "A\xE9"}, {"r", ""}, {"s", "a+b"}},
         "f?"},
        {"//h/x", true, "", "h", 0, "/x", {}, ""},
        {"ftps://h:", true, "ftps", "h", 0, ":", {}, ""},
        {"http://h:99999999999", true, "http", "h", 0, ":99999999999", {}, ""},
        {"https://user:x@other.test/", true, "https", "user", 0, ":x@other.test/", {}, ""},
        {"HTTP://h/", false, "", "", 0, "", {}, ""},
        {"h/x", false, "", "", 0, "", {}, ""},
        {"http://a_b/", false, "http", "", 0, "", {}, ""},
        {"http://[::1]/", false, "http", "", 0, "", {}, ""},
        {"http://h/a b", false, "http", "h", 0, "/a", {}, ""},
        {"http://h/?", false, "http", "h", 0, "/", {}, ""},
        {"http://h/?a=1&", false, "http", "h", 0, "/", {{"a", "1"}}, ""},
        {"http://h/?a=b=c", false, "http", "h", 0, "/", {{"a", "b"}}, ""},
        {"http://h/?a=%4", false, "http", "h", 0, "/", {{"a", ""}}, ""},
    }));
    INFO(expected.text);
    URL url;
    CHECK(network::ParseURL(expected.text, url) == expected.isAddress);
    CHECK(url.scheme == expected.scheme);
    CHECK(url.host == expected.host);
    CHECK(url.port == expected.port);
    CHECK(url.path == expected.path);
    CHECK(url.query == expected.query);
    CHECK(url.fragment == expected.fragment);
}

TEST_CASE("A redirect leads where a browser would go") {
    URL from;
    REQUIRE(network::ParseURL("https://h.test:443/a/b/c?old=1#old", from));
    const auto [location, expected] = GENERATE(table<std::string, std::string>({
        {"d", "https://h.test:443/a/b/d"},
        {"../d?x=%26&y#z", "https://h.test:443/a/d?x=%26&y#z"},
        {"/../../d/.", "https://h.test:443/d/"},
        {"?x=1", "https://h.test:443/a/b/c?x=1"},
        {"#new", "https://h.test:443/a/b/c?old=1#new"},
        {"//Other.test/x", "https://other.test:443/x"},
        {"http://other.test", "http://other.test:80/"},
        {"HTTP://other.test:81?x=1", "http://other.test:81/?x=1"},
        {"/a b\r\nX: y", "https://h.test:443/a%20b%0D%0AX:%20y"},
        {"https://h.test:70000/", ""},
        {"https://h.test:x@other.test/", ""},
        {"mailto:somebody", ""},
    }));
    INFO(location);
    const auto to = network::ResolveLocation(from, location);
    CHECK((to ? to->ToString() : "") == expected);
}
