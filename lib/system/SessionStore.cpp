#include "system/SessionStore.h"

#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/params/Parameters.h"
#include "system/UsersFolder.h"
#include "text/Text.h"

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
    constexpr const char* names[] = {"session-service.json", "session-consent.json", "session-chat.json",
                                     "session.json"};
    return names[static_cast<int>(content)];
}

SessionStore::SessionStore(const IParams& params, Content content)
    : _file(text::toWide(filePath(content).string()), IParams::AccessLevel::ReadWrite, true),
      _content(
          _file, params.getValue(param::HostId),
          params.getValue(content == Content::Windows ? param::SessionSalt : param::Salt) + ownSalt,
          // Until an elevation. The system account stays what it is, and others who sign in have this file.
          content != Content::Windows && !params.getBool(param::Service, false)
              ? SafeStoreWin::Reader::Machine
              : SafeStoreWin::Reader::Account) {
    // From its first event on, a session has something there.
    const bool isAnswers = content == Content::Answers || content == Content::Consent;
    const bool isGone = isAnswers && !params.getValue(param::LastEventId).empty() && _content.keys().empty();
    if (!_file.isOutdated() && !isGone) return;
    // An old answer could let somebody in. An old line is one that the customer has written.
    if (isAnswers) _content.clear();
    _content.setValue(lostKey, "1");
}

bool SessionStore::keepRoom() {
    const auto keep = [](Content content) {
        const auto path = filePath(content);
        const auto name = text::toWide(path.string());
        std::error_code unknown;
        return (std::filesystem::exists(path, unknown) || replaceFileFromSpare(name, "{}")) &&
               keepSpare(name);
    };
    return keep(Content::Answers) && keep(Content::Consent);
}

void SessionStore::remove() {
    std::error_code ignored;
    const auto chat = filePath(Content::Chat);
    const auto chatName = text::toWide(chat.string());
    for (const auto& path :
         {chat, std::filesystem::path(text::toUtf8(spareOf(chatName))), outdatedMarkOf(chatName)})
        std::filesystem::remove(path, ignored);
    // This one keeps its room.
    const auto answers = filePath(Content::Answers);
    const auto name = text::toWide(answers.string());
    if (!replaceFileFromSpare(name, "{}")) std::filesystem::remove(answers, ignored);
    std::filesystem::remove(outdatedMarkOf(name), ignored);
}

} // namespace common
