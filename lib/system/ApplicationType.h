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

// Null for a value that is not in the list.
const char* toString(ApplicationType type);

// None when the text is no name of a process with links.
ApplicationType toApplicationType(std::string_view name);

// The file name of the program that is started for this kind. Empty when there is none.
std::wstring GetApplicationName(ApplicationType type);

// The file name of the running program of this kind. Empty when there is none.
std::wstring GetExecutableName(ApplicationType type);

// The windows of a main process. None for other kinds.
ApplicationType uiOf(ApplicationType main);

bool isAgent(ApplicationType type);
// With the parameter "Offline", an agent has no link to the servers, and is the customer's own application.
ApplicationType agentKind(bool isOffline);

// The kinds of process that may use the name of this kind. An agent uses two names: its own, and that of the
// session that it runs.
std::vector<ApplicationType> speakersFor(ApplicationType kind);

} // namespace helper
