#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

// All parameters that the client reads or writes: params.getInt(param::LogLevel, 3). Other ones in the files
// stay as they are.
namespace param {

struct Parameter {
    const char* const name;
    // Only letters, digits, dashes and underscores: it becomes part of the name of a file, a service or a
    // socket.
    const bool isPlain = false;
};

// Each number except 0 is true.
struct Flag : Parameter {
    explicit constexpr Flag(const char* name) : Parameter{name} {}
};
struct Text : Parameter {
    explicit constexpr Text(const char* name) : Parameter{name} {}
};
struct Name : Parameter {
    explicit constexpr Name(const char* name) : Parameter{name, true} {}
};
// A value outside the limits reads as the default.
struct Number : Parameter {
    constexpr Number(const char* name, std::int32_t least, std::int32_t most)
        : Parameter{name}, least(least), most(most) {}

    const std::int32_t least, most;
};

inline constexpr auto smallest = std::numeric_limits<std::int32_t>::min();
inline constexpr auto largest = std::numeric_limits<std::int32_t>::max();

inline constexpr Flag AgentScreenShareStarted{"AgentScreenShareStarted"};
inline constexpr Text AlertsModuleUrl{"AlertsModuleUrl"};
inline constexpr Text AlertsModuleVersion{"AlertsModuleVersion"};
inline constexpr Text AntivirusModuleUrl{"AntivirusModuleUrl"};
inline constexpr Text AntivirusModuleVersion{"AntivirusModuleVersion"};
inline constexpr Number ApplicationType{"ApplicationType", 0, 12};
inline constexpr Text BaseUrl{"BaseUrl"};
inline constexpr Text BaseUrlSecondary{"BaseUrlSecondary"};
inline constexpr Flag ChatEnabled{"ChatEnabled"};
inline constexpr Flag ChatMessageSendingDisabled{"ChatMessageSendingDisabled"};
inline constexpr Text ChatUrl{"ChatUrl"};
inline constexpr Name CompanyId{"CompanyId"};
inline constexpr Text CompanyToken{"CompanyToken"};
inline constexpr Text CrashCount{"CrashCount"};
inline constexpr Flag CtrlAltDel{"CtrlAltDel"};
inline constexpr Text CurrentAwsRegion{"CurrentAwsRegion"};
inline constexpr Text DeviceId{"DeviceId"};
inline constexpr Text DeviceName{"DeviceName"};
inline constexpr Text DeviceToken{"DeviceToken"};
inline constexpr Flag DrawMouseCursor{"DrawMouseCursor"};
inline constexpr Text Encrypted{"Encrypted"};
inline constexpr Number ExternalModuleTokenExpDate{"ExternalModuleTokenExpDate", 0, 1'000'000'000};
inline constexpr Text FileTransferUrl{"FileTransferUrl"};
inline constexpr Text GroupId{"GroupId"};
inline constexpr Flag HasAsked{"HasAsked"};
inline constexpr Number HealthCheckPeriodSec{"HealthCheckPeriodSec", 10, 86'400};
inline constexpr Number HeartbeatPeriodInMs{"HeartbeatPeriodInMs", 100, 60'000};
inline constexpr Number HeartbeatTimeoutInMs{"HeartbeatTimeoutInMs", 1, 600'000};
// Computed at the installation's first start, and then kept: files are encrypted with it. Computed again, it
// would differ after a change of the network adapter.
inline constexpr Text HostId{"HostId"};
inline constexpr Text HostName{"HostName"};
inline constexpr Flag InjectCredentials{"InjectCredentials"};
inline constexpr Flag InstalledAnew{"InstalledAnew"};
inline constexpr Name InstallationId{"InstallationId"};
inline constexpr Flag IpcOverLocalSocket{"IpcOverLocalSocket"};
inline constexpr Number JingleLogLevel{"JingleLogLevel", 0, 9};
inline constexpr Name Lang{"Lang"};
inline constexpr Text LastEventId{"LastEventId"};
inline constexpr Number LastPlayedCrash{"LastPlayedCrash", 0, largest};
inline constexpr Text LastUpdateVersion{"LastUpdateVersion"};
inline constexpr Flag Lock{"Lock"};
inline constexpr Number LogLevel{"LogLevel", 0, 6};
inline constexpr Flag Logoff{"Logoff"};
inline constexpr Number LogonSessionChangeEvent{"LogonSessionChangeEvent", 0, 100};
inline constexpr Number MinimumFrameTime{"MinimumFrameTime", 1, 10'000};
inline constexpr Text MonitoringApiKey{"MonitoringApiKey"};
inline constexpr Text MonitoringToken{"MonitoringToken"};
inline constexpr Text MonitoringUrl{"MonitoringUrl"};
inline constexpr Flag NoDel{"NoDel"};
inline constexpr Flag NoUpdate{"NoUpdate"};
inline constexpr Flag Offline{"Offline"};
inline constexpr Number OnlineLogPeriodInM{"OnlineLogPeriodInM", 1, 1440};
inline constexpr Number PasswordGuesses{"PasswordGuesses", 0, largest};
inline constexpr Text PatchManagementModuleUrl{"PatchManagementModuleUrl"};
inline constexpr Text PatchManagementModuleVersion{"PatchManagementModuleVersion"};
inline constexpr Text PinCode{"PinCode"};
inline constexpr Flag Premium{"Premium"};
inline constexpr Flag Rebooted{"Rebooted"};
inline constexpr Flag RegisteredProcess{"RegisteredProcess"};
inline constexpr Text RemoteExecutionUrl{"RemoteExecutionUrl"};
inline constexpr Text RemoteExecutionVersion{"RemoteExecutionVersion"};
inline constexpr Number RestartedAfterFatalError{"RestartedAfterFatalError", 0, largest};
inline constexpr Text Salt{"Salt"};
inline constexpr Number ScreenCaptureFPS{"ScreenCaptureFPS", 1, 60};
inline constexpr Number SelectedMonitorId{"SelectedMonitorId", -1, largest};
inline constexpr Flag Service{"Service"};
inline constexpr Text ServiceName{"ServiceName"};
inline constexpr Flag SessionEnded{"SessionEnded"};
inline constexpr Flag SessionFromUA{"SessionFromUA"};
inline constexpr Text SessionId{"SessionId"};
// An agent has a new salt for each session. The files of the last session's windows need the old one.
inline constexpr Text SessionSalt{"SessionSalt"};
inline constexpr Text SessionType{"SessionType"};
inline constexpr Text StartedBy{"StartedBy"};
inline constexpr Text TestBackend{"TestBackend"};
inline constexpr Flag TestLoggerProcessFailedNetwork{"TestLoggerProcessFailedNetwork"};
inline constexpr Flag TestLoggerProcessSimulateCrash{"TestLoggerProcessSimulateCrash"};
inline constexpr Text ThingName{"ThingName"};
inline constexpr Text Title{"Title"};
inline constexpr Text UiTheme{"UiTheme"};
inline constexpr Number UpdatePeriodInM{"UpdatePeriodInM", 1, 1'000'000};
inline constexpr Number UpdatePeriodInMs{"UpdatePeriodInMs", 1000, largest};
inline constexpr Number UpdateTryCount{"UpdateTryCount", -1, largest};
inline constexpr Flag UseDarkTheme{"UseDarkTheme"};
inline constexpr Flag UseDesktopDuplication{"UseDesktopDuplication"};
inline constexpr Flag UseFallbackCtrlAltDel{"UseFallbackCtrlAltDel"};
inline constexpr Flag UserMode{"UserMode"};
inline constexpr Text Uuid{"Uuid"};
inline constexpr Text WebsiteUrl{"WebsiteUrl"};
inline constexpr Text WebsiteUrlSecondary{"WebsiteUrlSecondary"};
inline constexpr Text WebsocketUrl{"WebsocketUrl"};
inline constexpr Number WindowStationState{"WindowStationState", 0, 100};
inline constexpr Text WorkFolder{"WorkFolder"};
inline constexpr Number WtsRdpMode{"WtsRdpMode", 0, 2};
inline constexpr Number WtsStartingSessionId{"WtsStartingSessionId", smallest, largest};
inline constexpr Text WtsStartingUsername{"WtsStartingUsername"};
inline constexpr Flag delsvc{"delsvc"};
inline constexpr Flag elevated{"elevated"};
inline constexpr Text msiinstanceguid{"msiinstanceguid"};
inline constexpr Flag msiuninstall{"msiuninstall"};
inline constexpr Text publickey{"publickey"};
inline constexpr Flag regsvc{"regsvc"};
inline constexpr Text serviceId{"serviceId"};
inline constexpr Text settings{"settings"};
inline constexpr Number starterpid{"starterpid", 0, largest};
inline constexpr Text wd{"wd"};

// Whether only the client may set this parameter, and neither the servers nor a technician. Such a parameter
// starts, loads or removes a program, or answers for the customer.
bool isClientsOwn(std::string_view name);

} // namespace param
