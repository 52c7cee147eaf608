#include "system/SessionStore.h"

#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/params/Parameters.h"
#include "text/Text.h"

namespace common {
namespace {

// The installation's store has another content, and a legacy of its own.
constexpr char ownSalt[] = "session";

std::filesystem::path filePath(SessionStore::Owner owner) {
    return util::getAppDataFolder() /
           (owner == SessionStore::Owner::Service ? "session-service.json" : "session.json");
}

} // namespace

SessionStore::SessionStore(const IParams& params, Owner owner)
    : _file(text::toWide(filePath(owner).string()), IParams::AccessLevel::ReadWrite, true),
      _content(
          _file, params.getValue(param::HostId), params.getValue(param::Salt) + ownSalt,
          // Until an elevation. The system account stays what it is, and others who sign in have this file.
          owner == Owner::Service && !params.getBool(param::Service, false) ? SafeStoreWin::Reader::Machine
                                                                            : SafeStoreWin::Reader::Account) {
}

void SessionStore::keepRoom() {
    const auto path = filePath(Owner::Service);
    std::error_code unknown;
    if (!std::filesystem::exists(path, unknown)) replaceFileFromSpare(text::toWide(path.string()), "{}");
}

void SessionStore::remove() {
    replaceFileFromSpare(text::toWide(filePath(Owner::Service).string()), "{}");
    const auto windows = filePath(Owner::Windows);
    std::error_code ignored;
    std::filesystem::remove(windows, ignored);
    std::filesystem::remove(text::toUtf8(spareOf(text::toWide(windows.string()))), ignored);
}

} // namespace common
