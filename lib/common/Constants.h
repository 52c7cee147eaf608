#pragma once

namespace common {

inline constexpr char clientVersion[] = "5.11.0.2250";

// Below the monitoring server's address.
inline constexpr char eventsPath[] = "/api/sendEventsV2";

// Below the address that the agent connects to.
inline constexpr char healthPath[] = "/health";
// Completes an address to which the servers move an agent.
inline constexpr char unattendedConnectionPath[] = "/UnattendedConnection.ashx";

// The ends of two names: the folder of a process's crash reports, and the value that reports their number.
inline constexpr wchar_t crashReportDatabaseEnding[] = L"CrashReportDB";
inline constexpr char crashCountEnding[] = "CrashCount";

} // namespace common
