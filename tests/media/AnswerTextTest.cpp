#include "platform/media/program/AnswerText.h"

#include <catch2/catch.hpp>

TEST_CASE("no address of a local network leaves in an answer") {
    const auto [line, left] = GENERATE(table<std::string, std::string>({
        {"c=IN IP4 192.168.1.7\r\n", "c=IN IP4 0.0.0.0\r\n"},
        {"c=IN IP4 203.0.113.9\r\n", "c=IN IP4 203.0.113.9\r\n"},
        {"a=rtcp:9 IN IP6 fe80::1\r\n", "a=rtcp:9 IN IP6 0.0.0.0\r\n"},
        {"a=mid:raddr  10.0.0.7\r\n", "a=mid:raddr  10.0.0.7\r\n"},
        {"o=- 42 2 IN IP4 127.0.0.1\r\n", "o=- 42 2 IN IP4 127.0.0.1\r\n"},
        {"a=candidate:1 1 udp 2122260223 10.0.0.7 5000 typ host\r\n", ""},
        {"a=candidate:2 1 udp 1686052607 203.0.113.9 5000 typ srflx raddr 10.0.0.7 rport 5000\r\n",
         "a=candidate:2 1 udp 1686052607 203.0.113.9 5000 typ srflx raddr 0.0.0.0 rport 5000\r\n"},
    }));
    CHECK(withoutPrivateAddresses("v=0\r\n" + line) == "v=0\r\n" + left);
}

TEST_CASE("an answer says to which offer it belongs, however long the offer's words are") {
    const std::string name = GENERATE(std::string("-"), std::string(250'000, 'a'));
    const std::string answer = "v=0\r\ns=-\r\nm=video 9\r\n";
    CHECK(withOfferNamed(answer, "v=0\r\no=" + name + " 4217 2 IN IP4 127.0.0.1\r\ns=-\r\n") ==
          "v=0\r\ns=-\r\na=x-offer:4217\r\nm=video 9\r\n");
    CHECK(withOfferNamed(answer, "v=0\r\ns=-\r\n") == answer);
    const std::string echoed = "a=mid:0 raddr " + name + "\n";
    CHECK(withoutPrivateAddresses(echoed) == echoed);
}
