#include "platform/system/Identity.h"

#include <cstdlib>
#include <optional>
#include <sstream>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/state/Settings.h"
#include "text/Text.h"

namespace platform {
namespace {

thread_local std::optional<Identity> impersonated;

Identity userAtConsole() {
    const auto session = consoleSession();
    if (session && session->user) return {session->user->sid, session->id, false};
    const auto people = accounts();
    return {people.empty() ? systemAccount().sid : people.front().sid, session ? session->id : 0, false};
}

} // namespace

bool Identity::isAdministrator() const {
    return sid == systemAccount().sid || (elevated && findAccount(sid).value_or(Account{}).administrator);
}

Identity systemIdentity(DWORD session) {
    return {systemAccount().sid, session, true};
}

bool Identity::mayShutDown() const {
    return sid == systemAccount().sid || setting("people-shut-down") == "yes";
}

Identity processIdentity() {
    const char* text = std::getenv(identityVariable.data());
    if (text) return toIdentity(text);
    Identity identity;
    database::errorCodeOf([&] {
        identity = userAtConsole();
        return ERROR_SUCCESS;
    });
    return identity;
}

Identity threadIdentity() {
    return impersonated ? *impersonated : processIdentity();
}

void impersonate(std::optional<Identity> identity) {
    impersonated = std::move(identity);
}

HANDLE openToken(Identity identity) {
    return openHandle(std::make_shared<Token>(std::move(identity)));
}

std::string toText(const Identity& identity) {
    return std::to_string(identity.session) + (identity.elevated ? " elevated " : " filtered ") +
           text::toUtf8(identity.sid);
}

Identity toIdentity(std::string_view text) {
    std::istringstream stream{std::string(text)};
    Identity identity;
    std::string rights, sid;
    stream >> identity.session >> rights >> sid;
    identity.elevated = isElevated(text);
    identity.sid = text::toWide(sid);
    return identity;
}

} // namespace platform
