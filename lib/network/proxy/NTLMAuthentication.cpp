#include "network/proxy/NTLMAuthentication.h"

#include <optional>

#include <boost/archive/iterators/dataflow_exception.hpp>

#include "system/ConsoleUser.h"
#include "text/Base64.h"
#include "text/Text.h"

namespace network {
namespace {

constexpr ULONG requirements = ISC_REQ_MUTUAL_AUTH | ISC_REQ_REPLAY_DETECT | ISC_REQ_SEQUENCE_DETECT |
                               ISC_REQ_CONFIDENTIALITY | ISC_REQ_INTEGRITY | ISC_REQ_ALLOCATE_MEMORY;

const char* nameOf(SECURITY_STATUS status) {
    switch (status) {
        case SEC_E_OK:
            return "SEC_E_OK";
        case SEC_I_CONTINUE_NEEDED:
            return "SEC_I_CONTINUE_NEEDED";
        case SEC_E_INTERNAL_ERROR:
            return "SEC_E_INTERNAL_ERROR";
        case SEC_E_INVALID_TOKEN:
            return "SEC_E_INVALID_TOKEN";
        case SEC_E_LOGON_DENIED:
            return "SEC_E_LOGON_DENIED";
        case SEC_E_NO_CREDENTIALS:
            return "SEC_E_NO_CREDENTIALS";
        default:
            return "UNKNOWN";
    }
}

} // namespace

NTLMAuthentication::NTLMAuthentication(std::shared_ptr<ProxyAccount> account)
    : _account(std::move(account)) {}

NTLMAuthentication::~NTLMAuthentication() {
    startAnew();
}

void NTLMAuthentication::startAnew() {
    if (_context.dwLower) DeleteSecurityContext(&_context);
    if (_credentials.dwLower) FreeCredentialsHandle(&_credentials);
    _isReady = _isComplete = false;
    _token.clear();
}

bool NTLMAuthentication::acquireCredentials() {
    std::wstring user, domain, password;
    SEC_WINNT_AUTH_IDENTITY_W identity{};
    // Use only the account of the user for whom the proxy was chosen, never that of a Windows service or of
    // the next user. A user can choose a program of their own as the proxy, which would get the login.
    std::optional<common::util::AsConsoleUser> console;
    if (_isCurrentUser) {
        console.emplace();
        if (!_account->proxy().isFor(*console)) return false;
        _isCurrentUser = !console->isMissing();
    }
    if (!_isCurrentUser) {
        if (!_account->choose(ProxyAccount::Form::NTLM)) {
            _logger.warning("Failed to acquire NTLM credentials: password is empty.");
            return false;
        }
        user = text::toWide(_account->login().user);
        password = text::toWide(_account->login().password);
        if (const auto slash = user.find(L'\\'); slash != std::wstring::npos) {
            domain = user.substr(0, slash);
            user.erase(0, slash + 1);
        }
        identity = {user.c_str(),
                    static_cast<ULONG>(user.size()),
                    domain.c_str(),
                    static_cast<ULONG>(domain.size()),
                    password.c_str(),
                    static_cast<ULONG>(password.size()),
                    SEC_WINNT_AUTH_IDENTITY_UNICODE};
    }
    const auto status = AcquireCredentialsHandleW(nullptr, L"NTLM", SECPKG_CRED_OUTBOUND, nullptr,
                                                  _isCurrentUser ? nullptr : &identity, nullptr, nullptr,
                                                  &_credentials, nullptr);
    if (status != SEC_E_OK) _logger.error("Failed to acquire NTLM credentials: %s", nameOf(status));
    return status == SEC_E_OK;
}

void NTLMAuthentication::ProcessChallenge(const std::string& challenge) {
    // The proxy starts from the beginning: it has refused the login.
    if (_isComplete && challenge.empty()) {
        _account->refuse();
        _isCurrentUser = false;
        startAnew();
    }
    _isReady = false;
    if (!_credentials.dwLower && !acquireCredentials()) return;
    const auto status = takeStep(challenge);
    _logger.debug("InitializeSecurityContext returns with status code %s [%d]", nameOf(status), status);
    _isReady = status == SEC_E_OK || status == SEC_I_CONTINUE_NEEDED;
    _isComplete = status == SEC_E_OK;
    if (_isReady) return;

    const bool canStartAnew = _isCurrentUser && status == SEC_E_LOGON_DENIED;
    _isCurrentUser = false;
    startAnew();
    if (!canStartAnew) return _logger.info("Authentication failed.");
    _logger.info("Re-authenticating with user-supplied credentials.");
    ProcessChallenge({});
}

SECURITY_STATUS NTLMAuthentication::takeStep(const std::string& challenge) {
    core::NonInitializingBuffer<unsigned char> received;
    try {
        received = conversion::Base64Decode(challenge);
    } catch (const boost::archive::iterators::dataflow_exception&) {
        return SEC_E_INVALID_TOKEN;
    }
    SecBuffer input{static_cast<ULONG>(received.size()), SECBUFFER_TOKEN, received.data()};
    SecBuffer output{0, SECBUFFER_TOKEN, nullptr};
    SecBufferDesc inputs{SECBUFFER_VERSION, 1, &input}, outputs{SECBUFFER_VERSION, 1, &output};
    ULONG attributes = 0;
    const auto status = InitializeSecurityContextW(&_credentials, _context.dwLower ? &_context : nullptr,
                                                   nullptr, requirements, 0, SECURITY_NETWORK_DREP,
                                                   received.empty() ? nullptr : &inputs, 0, &_context,
                                                   &outputs, &attributes, nullptr);
    _token = conversion::Base64Encode(output.pvBuffer, output.cbBuffer);
    FreeContextBuffer(output.pvBuffer);
    return status;
}

std::string NTLMAuthentication::GetAuthorization() {
    return _token;
}

bool NTLMAuthentication::CanRetryAfterForbidden() {
    if (!_isCurrentUser) return false;
    _isCurrentUser = false;
    startAnew();
    return true;
}

} // namespace network
