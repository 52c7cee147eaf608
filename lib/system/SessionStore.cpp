#include "system/SessionStore.h"

#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/params/Parameters.h"
#include "text/Text.h"

namespace common {
namespace {

// The installation's store has another content, and a legacy of its own.
constexpr char ownSalt[] = "session";

std::filesystem::path filePath(SessionStore::Content content) {
    constexpr const char* names[] = {"session-service.json", "session-chat.json", "session.json"};
    return util::getAppDataFolder() / names[static_cast<int>(content)];
}

} // namespace

SessionStore::SessionStore(const IParams& params, Content content)
    : _file(text::toWide(filePath(content).string()), IParams::AccessLevel::ReadWrite, true),
      _content(
          _file, params.getValue(param::HostId), params.getValue(param::Salt) + ownSalt,
          // Until an elevation. The system account stays what it is, and others who sign in have this file.
          content != Content::Windows && !params.getBool(param::Service, false)
              ? SafeStoreWin::Reader::Machine
              : SafeStoreWin::Reader::Account) {
    if (!_file.isOutdated()) return;
    // An old answer could let somebody in. An old line is one that the customer has written.
    if (content == Content::Answers) _content.clear();
    _content.setValue(lostKey, "1");
}

bool SessionStore::keepRoom() {
    const auto path = filePath(Content::Answers);
    const auto name = text::toWide(path.string());
    std::error_code unknown;
    return (std::filesystem::exists(path, unknown) || replaceFileFromSpare(name, "{}")) && keepSpare(name);
}

void SessionStore::remove() {
    std::error_code ignored;
    for (const auto content : {Content::Answers, Content::Chat, Content::Windows}) {
        const auto path = filePath(content);
        const auto name = text::toWide(path.string());
        const bool keepsRoom = content == Content::Answers;
        if (!keepsRoom) std::filesystem::remove(text::toUtf8(spareOf(name)), ignored);
        if (!keepsRoom || !replaceFileFromSpare(name, "{}")) std::filesystem::remove(path, ignored);
        std::filesystem::remove(outdatedMarkOf(name), ignored);
    }
}

} // namespace common
