#pragma once

#include <filesystem>

#include "common/params/JsonFileParams.h"
#include "system/SafeStoreWin.h"

namespace common {

// What a session must not lose with a process: a protected store. That of the
// main process lies beside its parameters, where only it writes. With an administrator's rights, the session
// goes on in another account, and has to find there what the customer has answered. What the windows keep, in
// "appdata", is for the user alone who has written it: the next one who signs in has the same folder.
class SessionStore {
public:
    // Each has a file of its own.
    enum class Content { Answers, Chat, Windows };

    // The parameters tell the installation. A session's number would not do: the first windows may be there
    // before it is known.
    SessionStore(const IParams& params, Content content);

    // In the client's folder, or that of its user's windows.
    static std::filesystem::path fileOf(Content content);

    ISafeStore& content() { return _content; }
    // Stands alone in a store of answers that are gone, or can't be read, in the middle of a session. The
    // customer is asked again.
    static constexpr char lostKey[] = "Lost";

    // At the end of the session. What the windows have kept is sealed, and those of an agent's next session
    // can't open it.
    static void remove();

private:
    JsonFileParams _file;
    SafeStoreWin _content;
};

} // namespace common
