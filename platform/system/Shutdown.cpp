/*
 * Marks the machine or a session as closing by storing the key of the responsible process in the
 * database. A mark counts only while that process runs, so one left by a dead process has no
 * effect and needs no cleaning.
 */
#include "platform/system/Shutdown.h"

#include "platform/state/Database.h"
#include "platform/system/ProcessStatus.h"

namespace platform {
namespace {

bool begin() {
    database::Transaction transaction;
    // The check and the entry belong to one transaction, so that two processes don't both begin.
    if (Shutdown::isUnderWay()) return false;
    // Replaces the entry that a dead process may have left.
    database::run("INSERT OR REPLACE INTO setting (name, value) VALUES ('shutdown', ?)",
                  currentProcess().number());
    transaction.commit();
    return true;
}

} // namespace

Shutdown::Shutdown() : _isOurs(begin()) {}

Shutdown::~Shutdown() {
    // Otherwise, an object that was refused would delete the entry of the process that is shutting
    // down.
    if (!_isOurs) return;
    database::errorCodeOf([] {
        database::run("DELETE FROM setting WHERE name = 'shutdown'");
        return ERROR_SUCCESS;
    });
}

bool Shutdown::isUnderWay() {
    auto rows = database::query("SELECT value FROM setting WHERE name = 'shutdown'");
    return rows.next() && isRunning(ProcessKey::fromNumber(rows.get<std::int64_t>(0)));
}

void closeSession(DWORD id) {
    database::run("UPDATE session SET closer = ? WHERE id = ?", currentProcess().number(), id);
}

bool isOpen(DWORD session) {
    auto rows = database::query("SELECT closer FROM session WHERE id = ?", session);
    if (!rows.next()) return false;
    const auto closer = rows.get<std::optional<std::int64_t>>(0);
    return !closer || !isRunning(ProcessKey::fromNumber(*closer));
}

} // namespace platform
