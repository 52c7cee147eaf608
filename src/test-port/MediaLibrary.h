#pragma once

#include "qdmmedialib.h"

namespace testport {

// The media library. The component test can send messages over its data channel, as the technician's page
// does. The caller has to release it.
qdmmedialib::IZizovIzovevIdi* createMediaLibrary();

// Acts as if the connection with the technician's page had failed for good. Main thread only.
void cutMediaSession();

} // namespace testport
