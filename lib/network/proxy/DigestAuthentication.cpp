#include "network/proxy/DigestAuthentication.h"

#include <openssl/evp.h>

#include <map>

#include "network/http/HTTPHeaders.h"
#include "text/Base64.h"
#include "text/IgnoreCase.h"
#include "text/Random.h"

namespace network {
namespace {

constexpr std::size_t clientNonceLength = 8;

// Reads name=value and name="value". The first value of a name counts.
std::map<std::string, std::string> toParameters(const std::string& text) {
    std::map<std::string, std::string> parameters;
    for (std::size_t start = 0; start < text.size();) {
        const auto nameEnd = std::min(text.find_first_of("=,", start), text.size());
        const auto name = Trimmed(text.substr(start, nameEnd - start));
        auto end = nameEnd;
        std::string value;
        if (end < text.size() && text[end] == '=') {
            const auto valueStart = end + 1;
            end = std::min(text.find_first_of("\",", valueStart), text.size());
            if (end < text.size() && text[end] == '"') {
                const auto closing = std::min(text.find('"', end + 1), text.size());
                value = text.substr(end + 1, closing - end - 1);
                end = std::min(text.find(',', closing), text.size());
            } else {
                value = Trimmed(text.substr(valueStart, end - valueStart));
            }
        }
        parameters.emplace(name, value);
        start = end + 1;
    }
    return parameters;
}

std::string md5(const std::string& text) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_Digest(text.data(), text.size(), digest, &size, EVP_md5(), nullptr);
    return common::util::toHex(digest, size);
}

std::string quoted(const std::string& text) {
    return '"' + text + '"';
}

} // namespace

void DigestAuthentication::ProcessChallenge(const std::string& challenge) {
    auto parameters = toParameters(challenge);
    _realm = parameters["realm"];
    _nonce = parameters["nonce"];
    _opaque = parameters["opaque"];
    _isStale = common::equalsIgnoringCase(parameters["stale"], "true");
}

bool DigestAuthentication::CanAuthenticate() {
    if (!_isStale) _account->refuse();
    return _account->choose(ProxyAccount::Form::Digest);
}

std::string DigestAuthentication::GetAuthorization() {
    const std::string count = "00000001";
    const auto clientNonce = common::util::generateRandomString(clientNonceLength);
    const auto& [user, password] = _account->login();
    const auto secret = md5(user + ':' + _realm + ':' + password);
    const auto response =
        md5(secret + ':' + _nonce + ':' + count + ':' + clientNonce + ":auth:" + md5("CONNECT:" + _uri));
    return "username=" + quoted(user) + ", realm=" + quoted(_realm) + ", nonce=" + quoted(_nonce) +
           ", uri=" + quoted(_uri) + ", qop=auth, nc=" + count + ", cnonce=" + quoted(clientNonce) +
           ", response=" + quoted(response) + ", opaque=" + quoted(_opaque);
}

} // namespace network
