/*
 * Lets programs send Ctrl+Alt+Del, which here means an entry in the journal. SendSAS returns
 * nothing, so a program doesn't learn that the policy refused it.
 */
#include "sas.h"

#include <cstring>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/Registry.h"
#include "platform/state/Sessions.h"
#include "platform/system/Identity.h"
#include "platform/system/Journal.h"

namespace {

using namespace platform;

// 1 allows Windows services, 2 allows programs of the user, 3 allows both.
DWORD policy() {
    const auto key = registry::findKey(registry::localMachine,
                                       L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System");
    const auto value = key ? registry::findValue(*key, L"SoftwareSASGeneration") : std::nullopt;
    // Stays 0, which allows nobody, when the value is missing or has another type or size.
    DWORD number = 0;
    if (value && value->type == REG_DWORD && value->data.size() == sizeof(number)) {
        std::memcpy(&number, value->data.data(), sizeof(number));
    }
    return number;
}

} // namespace

void SendSAS(BOOL asUser) {
    database::errorCodeOf([&] {
        const bool isService = threadIdentity().sid == systemAccount().sid;
        // Each kind of caller has its own bit: with the policy 2, a call as user passes (2 & 2),
        // but a service fails (2 & 1).
        if ((asUser || isService) && policy() & (asUser ? 2 : 1)) journal(ctrlAltDel);
        return ERROR_SUCCESS;
    });
}
