#pragma once

#include "platform/system/Identity.h"
#include "securitybaseapi.h"
#include "windows.h"

// While this object exists, its thread runs as another account.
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
