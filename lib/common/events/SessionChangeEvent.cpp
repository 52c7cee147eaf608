#include "common/events/SessionChangeEvent.h"

#include "text/NameOf.h"

namespace common {

const char* toString(SessionChangeEvent event) {
    constexpr const char* names[] = {"Locked",     "Unlocked",      "SignedIn",          "SignedOut",
                                     "EndSession", "ChangeSession", "PrepareToShutdown", "ShutdownCancelled",
                                     "None"};
    return text::nameOf(event, names);
}

} // namespace common
