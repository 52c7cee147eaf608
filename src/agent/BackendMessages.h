#pragma once

#include <optional>
#include <string>

// What the agent and the service's servers say to each other: JSON objects, whose members are those of the
// records here, in their order.
namespace solvane::unattended::vdkcommands {

// -- From the servers. A member that a message lacks stays empty.

// Read first, to know what else the message holds.
struct MessageType {
    std::string Type;
};
// A technician wants a session. `Forced` is a number: with any but 0 a session that runs makes room.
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
// The modules need a new one.
struct TokenRequest {
    std::string type = "TokenRequest";
};
struct UnattendedError {
    std::string Type = "UnattendedError";
    std::string Message;
};
// The computer, as the list of devices shows it.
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
// What has changed since.
struct InSessionUpdate {
    bool inSession = false;
};
struct LockedUpdate {
    bool Locked = false;
};
struct LastLoggedInUserUpdate {
    std::wstring LastLoggedInUser;
};

// Who the agent is, told when it opens its link.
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
