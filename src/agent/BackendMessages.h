#pragma once

#include <optional>
#include <string>

// The messages between the agent and the servers: JSON objects with the members of these records, in this
// order.
namespace solvane::unattended::vdkcommands {

// -- From the servers. Missing members stay empty.

// Part of each message. It tells which record to read.
struct MessageType {
    std::string Type;
};
// A technician wants a session. `Forced` is a number: with any but 0, it replaces a running session.
struct DownloadApplet {
    bool isForced() const;

    std::string Type = "DownloadApplet";
    std::string DownloadUrl;
    std::optional<std::string> GetBinariesUrl;
    std::optional<std::string> GetParamsUrl;
    std::optional<std::string> Version;
    std::optional<std::string> Forced;
};
struct CompanyTokenAccepted {
    std::string Type = "CompanyTokenAccepted";
    std::string DeviceToken;
};
struct UpdateYourself {
    std::string Type = "UpdateYourself";
    std::string DownloadUrl;
    std::string NewVersion;
};
struct SetDeviceName {
    std::string Type = "SetDeviceName";
    std::string DeviceName;
};
struct UpdateDeviceToken {
    std::string Type = "UpdateDeviceToken";
    std::string Token;
};
struct Reconnect {
    std::string Type = "Reconnect";
    std::string Url;
};

// -- To the servers.

struct Heartbeat {
    std::string Type = "Heartbeat";
};
struct UninstallRequested {
    std::string Type = "UninstallRequested";
};
// Asks for a new token for the modules.
struct TokenRequest {
    std::string type = "TokenRequest";
};
struct UnattendedError {
    std::string Type = "UnattendedError";
    std::string Message;
};
// Describes the computer for the technicians' list of devices.
struct DeviceUpdate {
    std::string Type = "DeviceUpdate";
    std::string Platform = "Win";
    std::wstring OSName;
    std::wstring OSVersion;
    std::string HostName;
    std::string Version;
    std::string DeviceName;
    std::string IPAddress;
    std::string MacAddress;
    std::string TlsInfo;
    std::wstring SystemModel;
    std::wstring SystemManufacturer;
    std::wstring UserName;
    std::wstring Processor;
    std::wstring BiosVersion;
    std::wstring WindowsFolder;
    std::wstring SystemFolder;
    std::wstring UserLocale;
    std::string TimeZone;
    std::string TotalPhysicalMemory;
    std::string AvailablePhysicalMemory;
    std::string BiosSerialNumber;
    bool Locked = false;
    std::wstring LastLoggedInUser;
};
// Changes since the last DeviceUpdate.
struct InSessionUpdate {
    bool inSession = false;
};
struct LockedUpdate {
    bool Locked = false;
};
struct LastLoggedInUserUpdate {
    std::wstring LastLoggedInUser;
};

// Identifies the agent when it connects.
struct ConnectionHeader {
    std::string TokenValue;
    std::string InstallationId;
    std::string GroupId;
    std::string HostName;
    std::string Uuid;
};

// False when the text is no JSON object or a member has another type.
template <typename Record>
bool fromJson(const std::string& json, Record& record);
template <typename Record>
std::string toJson(const Record& record);

} // namespace solvane::unattended::vdkcommands
