#include "platform/state/Schema.h"

#include <iterator>

#include "platform/state/Database.h"
#include "platform/state/NewMachine.h"

namespace platform::database {
namespace {

// Each entry updates the database to the next version. Never change a released entry: add a new one. Searches
// compare the column `folded`, see foldCase.
constexpr const char* steps[] = {
    R"(
    CREATE TABLE setting (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;

    CREATE TABLE journal (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        time INTEGER NOT NULL, -- milliseconds since 1970
        process INTEGER NOT NULL,
        program TEXT NOT NULL,
        text TEXT NOT NULL
    );

    CREATE TABLE account (
        sid TEXT PRIMARY KEY,
        domain TEXT NOT NULL,
        name TEXT NOT NULL,
        folded TEXT NOT NULL UNIQUE,
        administrator INTEGER NOT NULL,
        password BLOB -- salt and hash; NULL while none is set
    ) WITHOUT ROWID;

    CREATE TABLE session (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        station TEXT NOT NULL,
        account TEXT REFERENCES account (sid), -- NULL while nobody is signed in
        state INTEGER NOT NULL,
        locked INTEGER NOT NULL,
        remote INTEGER NOT NULL
    );

    CREATE TABLE registry_key (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        parent INTEGER REFERENCES registry_key (id) ON DELETE CASCADE,
        name TEXT NOT NULL,
        folded TEXT NOT NULL,
        volatile INTEGER NOT NULL DEFAULT 0,
        UNIQUE (parent, folded)
    );
    INSERT INTO registry_key (id, name, folded) VALUES
        (1, 'HKEY_LOCAL_MACHINE', 'HKEY_LOCAL_MACHINE'), (2, 'HKEY_USERS', 'HKEY_USERS');

    CREATE TABLE registry_value (
        key INTEGER NOT NULL REFERENCES registry_key (id) ON DELETE CASCADE,
        name TEXT NOT NULL,
        folded TEXT NOT NULL,
        type INTEGER NOT NULL,
        data BLOB NOT NULL, -- texts in UTF-8
        PRIMARY KEY (key, folded)
    ) WITHOUT ROWID;
    )",
    R"(
    CREATE TABLE secret (
        account TEXT NOT NULL,
        name TEXT NOT NULL COLLATE NOCASE,
        sealed BLOB NOT NULL,
        PRIMARY KEY (account, name)
    ) WITHOUT ROWID;
    )",
    // Processes are stored as numbers, see ProcessKey. States and controls are those of winsvc.h.
    R"(
    CREATE TABLE service (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        name TEXT NOT NULL,
        folded TEXT NOT NULL UNIQUE,
        display_name TEXT NOT NULL,
        description TEXT NOT NULL DEFAULT '',
        command TEXT NOT NULL,
        dependencies TEXT NOT NULL, -- separated by blanks
        start INTEGER NOT NULL,
        error_control INTEGER NOT NULL,
        deleted INTEGER NOT NULL DEFAULT 0, -- goes with the next restart

        reset_period INTEGER NOT NULL DEFAULT 0, -- seconds
        actions BLOB NOT NULL DEFAULT x'', -- records SC_ACTION
        failures INTEGER NOT NULL DEFAULT 0,
        failed_at INTEGER NOT NULL DEFAULT 0, -- milliseconds since the host started

        state INTEGER NOT NULL DEFAULT 1,
        controls INTEGER NOT NULL DEFAULT 0,
        exit_code INTEGER NOT NULL DEFAULT 0,
        specific_exit_code INTEGER NOT NULL DEFAULT 0,
        check_point INTEGER NOT NULL DEFAULT 0,
        wait_hint INTEGER NOT NULL DEFAULT 0,

        automatic INTEGER NOT NULL DEFAULT 0, -- its supervisor is to start it, or has done so unasked
        arguments TEXT NOT NULL DEFAULT '', -- for its main function, as a command line
        process INTEGER,
        connected INTEGER NOT NULL DEFAULT 0, -- the process has reached its dispatcher
        supervisor INTEGER
    );
    )",
    // The process that ends the session.
    "ALTER TABLE session ADD COLUMN closer INTEGER;",
    // The answer to a prompt is an error code. It is NULL until the prompt was answered. The other column
    // names the administrator who has signed in for it.
    R"(
    ALTER TABLE account ADD COLUMN network_only INTEGER NOT NULL DEFAULT 0;
    CREATE TABLE prompt (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        process INTEGER NOT NULL, -- that waits for it
        program TEXT NOT NULL,
        asks_for_account INTEGER NOT NULL,
        answer INTEGER,
        account TEXT REFERENCES account (sid)
    );
    )",
    // The wallpaper until the session ends. NULL for the user's own.
    "ALTER TABLE session ADD COLUMN wallpaper TEXT;",
    // An access list, see securitybaseapi.h. NULL for the default one.
    "ALTER TABLE service ADD COLUMN access BLOB;",
    // Whether the service has failed when it reports its end with an error.
    "ALTER TABLE service ADD COLUMN errors_are_failures INTEGER NOT NULL DEFAULT 0;",
    // An access list. NULL when all users can read the key.
    "ALTER TABLE registry_key ADD COLUMN access BLOB;",
    // In seconds since 1970.
    "ALTER TABLE session ADD COLUMN began INTEGER NOT NULL DEFAULT 0;",
};

} // namespace

int schemaVersion() {
    return static_cast<int>(std::size(steps));
}

void updateSchema(int version) {
    for (int step = version; step < schemaVersion(); ++step) runScript(steps[step]);
    if (version == 0) setUpNewMachine();
}

} // namespace platform::database
