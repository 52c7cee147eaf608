#pragma once

#include "qdmmedialib.h"

namespace testport {

// The media library, over whose data channel the component test can speak as the technician's page does. To
// be released.
qdmmedialib::IZizovIzovevIdi* createMediaLibrary();

// As if the connection with the page had failed for good. On the main thread.
void cutMediaSession();

} // namespace testport
