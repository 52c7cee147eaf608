#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace helper {

// The kinds of process that the client consists of. The name is a process's identity on the links between
// processes, the number is what parameters store.
enum class ApplicationType : std::int32_t {
    None,
    Attended,
    AttendedUi,
    ProcessChecker,
    Unattended,
    UnattendedUi,
    CustomerAttendedApp,
    CustomerAttendedAppUi,
    LoggerProcess,
    ComponentTest,
    UnattendedUpdater,
    RemoteExecutionRunner,
    RemoteControl,
    MAX,
};

// Null for a value outside the list.
const char* toString(ApplicationType type);

// None for every text that is not exactly the name of a process that takes part in the links.
ApplicationType toApplicationType(std::string_view name);

// The file that is started for this kind; empty when it has none.
std::wstring GetApplicationName(ApplicationType type);

// The file under which a process of this kind runs; empty when it has none.
std::wstring GetExecutableName(ApplicationType type);

// The kind of the windows that belong to a main process; None for the others.
ApplicationType uiOf(ApplicationType main);

bool isAgent(ApplicationType type);
// An agent without a link to the servers, as the parameter "Offline" has it, is the customer's own
// application.
ApplicationType agentKind(bool isOffline);

// Whose programs may speak in the name of this kind. An agent has two names: its own, and that of the session
// which it runs.
std::vector<ApplicationType> speakersFor(ApplicationType kind);

} // namespace helper
