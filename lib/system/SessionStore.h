#pragma once

#include <filesystem>

#include "common/params/JsonFileParams.h"
#include "system/SafeStoreWin.h"

namespace common {

// What a session must not lose with a process, also where the disk is full: a protected store. That of the
// main process lies beside its parameters, where only it writes. With an administrator's rights, the session
// goes on in another account, and has to find there what the customer has answered. What the windows keep, in
// "appdata", is for the user alone who has written it: the next one who signs in has the same folder.
class SessionStore {
public:
    // Each has a file of its own, which no other process may read while it is written. What the customer has
    // answered is short and always finds its room, however long the chat is. An agent's consent is for the
    // next session, too.
    enum class Content { Answers, Consent, Chat, Windows };

    // The parameters tell the installation. A session's number would not do: the first windows may be there
    // before it is known.
    SessionStore(const IParams& params, Content content);

    // In the client's folder, or that of its user's windows.
    static std::filesystem::path fileOf(Content content);

    ISafeStore& content() { return _content; }
    // Stands in a store that could not be written, and alone in those of the answers, also where these are
    // gone, or can't be read, in the middle of a session. Whoever sits there now may be another one than
    // before.
    static constexpr char lostKey[] = "Lost";

    // For a session that begins when somebody else has filled the disk. False when that is so already.
    static bool keepRoom();
    // At the end of the session. An installation that stays keeps room for the next. What the windows have
    // kept is sealed, and those of an agent's next session can't open it.
    static void remove();

private:
    JsonFileParams _file;
    SafeStoreWin _content;
};

} // namespace common
