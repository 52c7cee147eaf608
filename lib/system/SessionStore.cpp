#include "system/SessionStore.h"

#include "common/Folders.h"
#include "common/params/Parameters.h"
#include "system/UsersFolder.h"

namespace common {
namespace {

// Keeps this store apart from the installation's, which has other content.
constexpr char ownSalt[] = "session";

// A user can write to their folder in "appdata". In the main process's store, they could take back another
// user's no.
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
    // Old answers are removed when the new ones can't be written: they could let a technician in. Old lines
    // of the chat stay: the customer has written them.
    : _file(filePath(content), IParams::AccessLevel::ReadWrite, content == Content::Answers),
      _content(_file, params.getValue(param::HostId),
               params.getValue(content == Content::Windows ? param::SessionSalt : param::Salt) + ownSalt,
               // After an elevation, the system account has to read the file. The windows' file is for their
               // user alone.
               content != Content::Windows && !params.getBool(param::Service, false)
                   ? SafeStoreWin::Reader::Machine
                   : SafeStoreWin::Reader::Account) {
    // A session that has had an event has answers here.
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
