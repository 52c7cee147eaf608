#include "process-checker/ProcessApplicationState.h"

#include <cstddef>
#include <iterator>

#include <boost/assert.hpp>

namespace solvane::processchecker {

const char* toString(State state) {
    static constexpr const char* names[] = {
        "Init",          "ApplicationStarted", "ApplicationStopped", "ApplicationStopping",
        "MediaCreating", "MediaCreated"};
    const auto index = static_cast<std::size_t>(state);
    BOOST_ASSERT_MSG(index < std::size(names), "unhandled state");
    return index < std::size(names) ? names[index] : "";
}

const char* toString(Event event) {
    static constexpr const char* names[] = {"Init",
                                            "MainApplicationStopped",
                                            "MainApplicationStopping",
                                            "IpcListening",
                                            "MainApplicationStarted",
                                            "MediaCreating",
                                            "MediaCreated",
                                            "SessionChanged",
                                            "IpcConnected",
                                            "IpcDisconnected",
                                            "UpdateStarted",
                                            "UpdateFailed"};
    const auto index = static_cast<std::size_t>(event);
    BOOST_ASSERT_MSG(index < std::size(names), "unhandled event");
    return index < std::size(names) ? names[index] : "";
}

} // namespace solvane::processchecker
