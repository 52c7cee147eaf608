#pragma once

#include <filesystem>

#include "common/params/JsonFileParams.h"
#include "system/SafeStoreWin.h"

namespace common {

// Keeps what a session must not lose when a process ends, in a protected store. The main process has its
// stores beside its parameters. The windows of each user have one in "appdata".
class SessionStore {
public:
    // Each has a file of its own.
    enum class Content { Answers, Chat, Windows };

    SessionStore(const IParams& params, Content content);

    // The file's name, in the client's folder or in the user's.
    static std::filesystem::path fileOf(Content content);

    ISafeStore& content() { return _content; }
    // The only key of a store whose answers were lost during a session. The customer is then asked again.
    static constexpr char lostKey[] = "Lost";

    // Removes the main process's stores at the end of the session. The windows of an agent's next session
    // can't read the windows' old store.
    static void remove();

private:
    JsonFileParams _file;
    SafeStoreWin _content;
};

} // namespace common
