#pragma once

namespace platform::database {

// Brings the database up to date, inside the transaction of the process that found it older than this
// program.
void updateSchema(int version);

// The version that updateSchema leads to.
int schemaVersion();

} // namespace platform::database
