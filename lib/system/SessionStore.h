#pragma once

#include "common/params/JsonFileParams.h"
#include "system/SafeStoreWin.h"

namespace common {

// What the customer's windows must not lose with their process: a protected store in the application-data
// folder, where every user's processes may write. Only the same account can read it.
class SessionStore {
public:
    // The parameters tell the installation. A session's number would not do: the first windows may be there
    // before it is known.
    explicit SessionStore(const IParams& params);

    ISafeStore& content() { return _content; }

    // At the end of the session. An installation that stays has others.
    static void remove();

private:
    JsonFileParams _file;
    SafeStoreWin _content;
};

} // namespace common
