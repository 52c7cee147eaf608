#include "system/SessionStore.h"

#include "common/Folders.h"
#include "common/params/Parameters.h"
#include "system/UsersFolder.h"

namespace common {
namespace {

// The installation's store has another content, and a legacy of its own.
constexpr char ownSalt[] = "session";

// Whoever sits at the computer can write to "appdata", as their windows do, and would take back another
// user's no there.
std::filesystem::path filePath(SessionStore::Content content) {
    const auto folder =
        content == SessionStore::Content::Windows ? util::getUsersFolder() : util::getModuleDirectory();
    return folder / SessionStore::fileOf(content);
}

} // namespace

std::filesystem::path SessionStore::fileOf(Content content) {
    constexpr const char* names[] = {"session-service.json", "session-chat.json", "session.json"};
    return names[static_cast<int>(content)];
}

SessionStore::SessionStore(const IParams& params, Content content)
    // An old answer could let somebody in. An old line is one that the customer has written.
    : _file(filePath(content), IParams::AccessLevel::ReadWrite, content == Content::Answers),
      _content(
          _file, params.getValue(param::HostId),
          params.getValue(content == Content::Windows ? param::SessionSalt : param::Salt) + ownSalt,
          // Until an elevation. The system account stays what it is, and others who sign in have this file.
          content != Content::Windows && !params.getBool(param::Service, false)
              ? SafeStoreWin::Reader::Machine
              : SafeStoreWin::Reader::Account) {
    // From its first event on, a session has something there.
    if (content == Content::Answers && !params.getValue(param::LastEventId).empty() &&
        _content.keys().empty())
        _content.setValue(lostKey, "1");
}

void SessionStore::remove() {
    std::error_code ignored;
    for (const auto content : {Content::Answers, Content::Chat})
        std::filesystem::remove(filePath(content), ignored);
}

} // namespace common
