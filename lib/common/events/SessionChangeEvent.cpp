#include "common/events/SessionChangeEvent.h"

#include <iterator>

namespace common {

const char* toString(SessionChangeEvent event) {
    constexpr const char* names[] = {"Locked",     "Unlocked",      "SignedIn",          "SignedOut",
                                     "EndSession", "ChangeSession", "PrepareToShutdown", "ShutdownCancelled",
                                     "None"};
    const auto index = static_cast<std::size_t>(event);
    return index < std::size(names) ? names[index] : "Unknown";
}

} // namespace common
