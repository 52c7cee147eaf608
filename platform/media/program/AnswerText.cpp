#include "platform/media/program/AnswerText.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <sstream>
#include <string_view>
#include <vector>

namespace {

bool isPrivate(const std::string& text) {
    in_addr address{};
    if (inet_pton(AF_INET, text.c_str(), &address) != 1) {
        in6_addr other{};
        // Unique local addresses, link-local addresses, and the computer itself.
        return inet_pton(AF_INET6, text.c_str(), &other) == 1 &&
               ((other.s6_addr[0] & 0xFE) == 0xFC || (other.s6_addr[0] == 0xFE && other.s6_addr[1] >= 0x80) ||
                IN6_IS_ADDR_LOOPBACK(&other));
    }
    static constexpr struct {
        std::uint32_t network;
        int bits;
    } networks[] = {{0x0A000000, 8},  {0xAC100000, 12}, {0xC0A80000, 16},
                    {0xA9FE0000, 16}, {0x64400000, 10}, {0x7F000000, 8}};
    const auto number = ntohl(address.s_addr);
    for (const auto& [network, bits] : networks) {
        if ((number ^ network) >> (32 - bits) == 0) return true;
    }
    return false;
}

// No regular expression here: a line can be as long as a whole offer, and would need as much of the stack.
std::vector<std::string> wordsOf(const std::string& line) {
    std::istringstream words(line);
    return {std::istream_iterator<std::string>(words), {}};
}

} // namespace

std::string withoutPrivateAddresses(const std::string& answer) {
    std::istringstream lines(answer);
    std::string result, line;
    while (std::getline(lines, line)) {
        // The lines that can contain an address: a candidate with its own and its base address, and the
        // default addresses.
        if (line.rfind("a=candidate:", 0) == 0) {
            const auto words = wordsOf(line);
            if (words.size() > 4 && isPrivate(words[4])) continue;
        }
        for (const std::string_view mark : {"IP4 ", "IP6 ", "raddr "}) {
            const auto found = line.find(mark);
            if (found == line.npos || line.rfind("o=", 0) == 0) continue;
            const auto start = found + mark.size();
            const auto size = std::min(line.find_first_of(" \r", start), line.size()) - start;
            if (isPrivate(line.substr(start, size))) line.replace(start, size, "0.0.0.0");
        }
        result += line + '\n';
    }
    return result;
}

std::string withOfferNamed(const std::string& answer, const std::string& offer) {
    const auto origin = offer.find("\no=");
    // The attributes of the session end at the first medium.
    const auto firstMedium = answer.find("m=");
    if (origin == offer.npos || firstMedium == answer.npos) return answer;
    const auto words = wordsOf(offer.substr(origin + 1, offer.find('\n', origin + 1) - origin));
    if (words.size() < 2) return answer;
    return answer.substr(0, firstMedium) + "a=x-offer:" + words[1] + "\r\n" + answer.substr(firstMedium);
}
