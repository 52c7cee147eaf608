#pragma once

#include "windef.h"

namespace common {

// Whether a named object, such as a mutex, is neither the system's, nor an administrator's, nor this user's.
// Ours show whose they are. Everybody can take any name first: what others do with theirs must not hold up
// the client.
bool isForeignObject(HANDLE object);

} // namespace common
