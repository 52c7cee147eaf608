#pragma once

namespace platform::database {

// Updates a database of an older version. Runs inside the transaction of the process that has opened it.
void updateSchema(int version);

// The version after updateSchema.
int schemaVersion();

} // namespace platform::database
