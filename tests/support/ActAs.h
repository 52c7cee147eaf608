#pragma once

#include "platform/system/Identity.h"
#include "securitybaseapi.h"
#include "windows.h"

// Until it goes, this thread acts as somebody else.
class ActAs {
public:
    explicit ActAs(const platform::Identity& identity) {
        const HANDLE token = platform::openToken(identity);
        ImpersonateLoggedOnUser(token);
        CloseHandle(token);
    }
    ~ActAs() { RevertToSelf(); }
    ActAs(const ActAs&) = delete;
    ActAs& operator=(const ActAs&) = delete;
};
