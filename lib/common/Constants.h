#pragma once

namespace common {

inline constexpr char clientVersion[] = "5.11.0.2250";

// Below the monitoring server's address.
inline constexpr char eventsPath[] = "/api/sendEventsV2";

// Below the address that the agent connects to.
inline constexpr char healthPath[] = "/health";
// Completes an address that the service tells the agent to move to.
inline constexpr char unattendedConnectionPath[] = "/UnattendedConnection.ashx";

// A process's crash reports stand in the folder named after it with this ending; their number is reported
// under its name with the other.
inline constexpr wchar_t crashReportDatabaseEnding[] = L"CrashReportDB";
inline constexpr char crashCountEnding[] = "CrashCount";

} // namespace common
