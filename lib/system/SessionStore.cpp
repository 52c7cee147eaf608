#include "system/SessionStore.h"

#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/SharedFile.h"
#include "text/Text.h"

namespace common {
namespace {

// The installation's store has another content, and a legacy of its own.
constexpr char ownSalt[] = "session";

std::filesystem::path filePath() {
    return util::getAppDataFolder() / "session.json";
}

// None where somebody else's file can't be removed. Nothing is kept then.
std::wstring ownFile() {
    const auto path = filePath();
    return removeForeign(path) ? text::toWide(path.string()) : std::wstring();
}

} // namespace

SessionStore::SessionStore(const IParams& params)
    : _file(ownFile(), IParams::AccessLevel::ReadWrite, true),
      _content(_file, params.getValue("HostId"), params.getValue("Salt") + ownSalt) {}

void SessionStore::remove() {
    std::error_code ignored;
    std::filesystem::remove(filePath(), ignored);
    std::filesystem::remove(text::toUtf8(spareOf(text::toWide(filePath().string()))), ignored);
}

} // namespace common
