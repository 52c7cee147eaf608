#include "system/ApplicationType.h"

#include <array>

#include <boost/assert.hpp>

namespace helper {
namespace {

struct Kind {
    const char* name;
    const wchar_t* launcher;
    const wchar_t* executable;
    // Whether the name is understood when a peer gives it.
    bool isPeer;
};

// In the order of the enumeration.
constexpr std::array<Kind, 14> kinds{{
    {"None", L"", L"", false},
    {"Attended", L"VeyradeskService.exe", L"VeyradeskService.exe", true},
    {"AttendedUi", L"VeyradeskUi.exe", L"VeyradeskUi.exe", true},
    {"ProcessChecker", L"VeyradeskProcessChecker.exe", L"VeyradeskProcessChecker.exe", true},
    {"Unattended", L"VeyradeskUnattended.exe", L"VeyradeskUnattended.exe", true},
    {"UnattendedUi", L"VeyradeskUnattendedUi.exe", L"VeyradeskUnattendedUi.exe", true},
    {"CustomerAttendedApp", L"VeyradeskCustomerAttendedApp.exe", L"VeyradeskCustomerAttendedApp.exe", true},
    {"CustomerAttendedAppUi", L"VeyradeskCustomerAttendedAppUi.exe", L"VeyradeskCustomerAttendedAppUi.exe",
     true},
    {"LoggerProcess", L"", L"VeyradeskLoggerProcess.exe", true},
    {"ComponentTest", L"", L"VeyradeskComponentTest", true},
    {"UnattendedUpdater", L"unattended-updater.exe", L"unattended-updater.exe", false},
    {"RemoteExecutionRunner", L"RemoteExecution.Runner.exe", L"", true},
    {"RemoteControl", L"VeyradeskRemoteControl.exe", L"", true},
    {"MAX", L"", L"", false},
}};
static_assert(kinds.size() == static_cast<std::size_t>(ApplicationType::MAX) + 1);

const Kind* find(ApplicationType type) {
    const auto index = static_cast<std::size_t>(type);
    return index < kinds.size() ? &kinds[index] : nullptr;
}

} // namespace

const char* toString(ApplicationType type) {
    const auto* kind = find(type);
    return kind ? kind->name : nullptr;
}

ApplicationType toApplicationType(std::string_view name) {
    for (std::size_t i = 0; i < kinds.size(); ++i) {
        if (kinds[i].isPeer && name == kinds[i].name) return static_cast<ApplicationType>(i);
    }
    return ApplicationType::None;
}

std::wstring GetApplicationName(ApplicationType type) {
    BOOST_ASSERT_MSG(type != helper::ApplicationType::None, "Application Type is empty");
    const auto* kind = find(type);
    return kind ? kind->launcher : L"";
}

std::wstring GetExecutableName(ApplicationType type) {
    const auto* kind = find(type);
    return kind ? kind->executable : L"";
}

ApplicationType uiOf(ApplicationType main) {
    switch (main) {
        case ApplicationType::Attended:
            return ApplicationType::AttendedUi;
        case ApplicationType::Unattended:
            return ApplicationType::UnattendedUi;
        case ApplicationType::CustomerAttendedApp:
            return ApplicationType::CustomerAttendedAppUi;
        default:
            return ApplicationType::None;
    }
}

bool isAgent(ApplicationType type) {
    return type == ApplicationType::Unattended || type == ApplicationType::CustomerAttendedApp;
}

ApplicationType agentKind(bool isOffline) {
    return isOffline ? ApplicationType::CustomerAttendedApp : ApplicationType::Unattended;
}

std::vector<ApplicationType> speakersFor(ApplicationType kind) {
    if (kind != ApplicationType::Attended) return {kind};
    return {kind, ApplicationType::Unattended, ApplicationType::CustomerAttendedApp};
}

} // namespace helper
