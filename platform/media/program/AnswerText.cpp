#include "platform/media/program/AnswerText.h"

#include <arpa/inet.h>

#include <cstdint>
#include <regex>
#include <sstream>

namespace {

bool isPrivate(const std::string& text) {
    in_addr address{};
    if (inet_pton(AF_INET, text.c_str(), &address) != 1) {
        in6_addr other{};
        // Unique local, link-local and the computer itself.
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

} // namespace

std::string withoutPrivateAddresses(const std::string& answer) {
    // Where an address can stand: the default one, that of the reports, a candidate's own and its base.
    static const std::regex candidate(R"(^a=candidate:\S+ \S+ \S+ \S+ (\S+) )");
    static const std::regex known(R"(((?:IP[46]|raddr) )(\S+))");
    std::istringstream lines(answer);
    std::string result, line;
    while (std::getline(lines, line)) {
        std::smatch match;
        if (std::regex_search(line, match, candidate) && isPrivate(match[1])) continue;
        if (line.rfind("o=", 0) != 0 && std::regex_search(line, match, known) && isPrivate(match[2])) {
            line = match.prefix().str() + match[1].str() + "0.0.0.0" + match.suffix().str();
        }
        result += line + '\n';
    }
    return result;
}

std::string withOfferNamed(const std::string& answer, const std::string& offer) {
    static const std::regex session(R"((?:^|\n)o=\S+ (\S+) )");
    std::smatch match;
    // Session attributes end where the first medium begins.
    const auto firstMedium = answer.find("m=");
    if (!std::regex_search(offer, match, session) || firstMedium == answer.npos) return answer;
    return answer.substr(0, firstMedium) + "a=x-offer:" + match[1].str() + "\r\n" +
           answer.substr(firstMedium);
}
