#include "agent/BackendMessages.h"

#include <cstdlib>

#include "common/ParseJson.h"
#include "text/json/JsonRecord.h"

namespace solvane::unattended::vdkcommands {

JSON_RECORD(MessageType, Type)
JSON_RECORD(DownloadApplet, Type, DownloadUrl, GetBinariesUrl, GetParamsUrl, Version, Forced)
JSON_READ_RECORD(CompanyTokenAccepted, Type, DeviceToken)
JSON_RECORD(UpdateYourself, Type, DownloadUrl, NewVersion)
JSON_READ_RECORD(SetDeviceName, Type, DeviceName)
JSON_READ_RECORD(UpdateDeviceToken, Type, Token)
JSON_RECORD(Reconnect, Type, Url)

JSON_WRITTEN_RECORD(Heartbeat, Type)
JSON_WRITTEN_RECORD(UninstallRequested, Type)
JSON_WRITTEN_RECORD(TokenRequest, type)
JSON_WRITTEN_RECORD(UnattendedError, Type, Message)
JSON_WRITTEN_RECORD(DeviceUpdate, Type, Platform, OSName, OSVersion, HostName, Version, DeviceName, IPAddress,
                    MacAddress, TlsInfo, SystemModel, SystemManufacturer, UserName, Processor, BiosVersion,
                    WindowsFolder, SystemFolder, UserLocale, TimeZone, TotalPhysicalMemory,
                    AvailablePhysicalMemory, BiosSerialNumber, Locked, LastLoggedInUser)
JSON_WRITTEN_RECORD(InSessionUpdate, inSession)
JSON_WRITTEN_RECORD(LockedUpdate, Locked)
JSON_WRITTEN_RECORD(LastLoggedInUserUpdate, LastLoggedInUser)
JSON_WRITTEN_RECORD(ConnectionHeader, TokenValue, InstallationId, GroupId, HostName, Uuid)

bool DownloadApplet::isForced() const {
    return Forced && std::strtoll(Forced->c_str(), nullptr, 10) != 0;
}

template <typename Record>
bool fromJson(const std::string& json, Record& record) {
    rapidjson::Document document;
    if (!persistence::parseJson(json, document) || !document.IsObject()) return false;
    // A text ends with its first NUL.
    for (auto& member : document.GetObject()) {
        auto& value = member.value;
        if (value.IsString()) value = persistence::JsonValue(value.GetString(), document.GetAllocator());
    }
    return fromJsonValue(document, record);
}
template bool fromJson(const std::string&, MessageType&);
template bool fromJson(const std::string&, DownloadApplet&);
template bool fromJson(const std::string&, CompanyTokenAccepted&);
template bool fromJson(const std::string&, UpdateYourself&);
template bool fromJson(const std::string&, SetDeviceName&);
template bool fromJson(const std::string&, UpdateDeviceToken&);
template bool fromJson(const std::string&, Reconnect&);

template <typename Record>
std::string toJson(const Record& record) {
    rapidjson::Document document;
    toJsonValue(record, document, document.GetAllocator());
    return persistence::toJsonText(document);
}
template std::string toJson(const MessageType&);
template std::string toJson(const DownloadApplet&);
template std::string toJson(const UpdateYourself&);
template std::string toJson(const Reconnect&);
template std::string toJson(const Heartbeat&);
template std::string toJson(const UninstallRequested&);
template std::string toJson(const TokenRequest&);
template std::string toJson(const UnattendedError&);
template std::string toJson(const DeviceUpdate&);
template std::string toJson(const InSessionUpdate&);
template std::string toJson(const LockedUpdate&);
template std::string toJson(const LastLoggedInUserUpdate&);
template std::string toJson(const ConnectionHeader&);

} // namespace solvane::unattended::vdkcommands
