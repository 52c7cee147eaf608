#pragma once

#include <filesystem>

#include "common/params/JsonFileParams.h"
#include "system/SafeStoreWin.h"

namespace common {

// What a session must not lose with a process: a protected store. The main process has its own beside its
// parameters, and each user's windows have one in "appdata".
class SessionStore {
public:
    // Each has a file of its own.
    enum class Content { Answers, Chat, Windows };

    SessionStore(const IParams& params, Content content);

    // In the client's folder, or that of its user's windows.
    static std::filesystem::path fileOf(Content content);

    ISafeStore& content() { return _content; }
    // Stands alone in a store whose answers were lost in the middle of a session. The customer is asked
    // again.
    static constexpr char lostKey[] = "Lost";

    // At the end of the session. The windows of an agent's next session can't open what the last ones have
    // kept.
    static void remove();

private:
    JsonFileParams _file;
    SafeStoreWin _content;
};

} // namespace common
