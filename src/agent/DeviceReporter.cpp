#include "agent/DeviceReporter.h"

#include <utility>

#include "agent/BackendMessages.h"
#include "common/Constants.h"
#include "common/params/Parameters.h"
#include "qt-platform/QtCorePlatform.h"
#include "system/Sessions.h"
#include "system/SystemInformation.h"
#include "system/Users.h"
#include "text/ByteSize.h"
#include "text/Text.h"
#include "wtsapi32.h"

namespace solvane::unattended {

using namespace vdkcommands;

namespace {

DeviceUpdate describeComputer() {
    const SystemInformation system;
    const auto environment = system.collectOperatingEnvironment();
    const auto memory = system.collectMemoryUsage();
    DeviceUpdate device;
    device.OSName = environment.osName;
    device.OSVersion = environment.osVersion;
    device.HostName = system.getHostName();
    device.Version = common::clientVersion;
    device.IPAddress = system.getIpAddresses();
    device.MacAddress = system.getMacAddresses();
    // The versions that Windows knows, whether or not they are switched on.
    device.TlsInfo = "TLS1.0,TLS1.1,TLS1.2";
    device.SystemModel = environment.systemModel;
    device.SystemManufacturer = environment.systemManufacturer;
    device.UserName = system.getUserName();
    device.Processor = environment.processor.name;
    device.BiosVersion = environment.biosVersion;
    device.WindowsFolder = environment.windowsDirectory;
    device.SystemFolder = environment.systemDirectory;
    device.UserLocale = system.getCountryName();
    device.TimeZone = getSystemTimeZoneName();
    device.TotalPhysicalMemory = common::util::formatByteSize(memory.totalPhysicalMemory);
    device.AvailablePhysicalMemory = common::util::formatByteSize(memory.freePhysicalMemory);
    device.BiosSerialNumber = text::toUtf8(environment.biosSerialNumber);
    device.Locked = common::util::getConsoleLogonState() != common::util::WindowStationState::None;
    device.LastLoggedInUser = common::wts::GetSessionUserName(WTSGetActiveConsoleSessionId());
    return device;
}

} // namespace

DeviceReporter::DeviceReporter(common::IConnectionController& link, common::IParams& params,
                               common::ITaskScheduler& scheduler)
    : _link(link), _params(params), _worker(scheduler.createTaskQueue("DeviceReporter")) {}

template <typename Record>
void DeviceReporter::send(const Record& record) {
    const auto json = toJson(record);
    _link.sendMessage({json.begin(), json.end()}, {});
}

// One description at a time: each takes a thread, and the servers may ask for thousands.
void DeviceReporter::sendDeviceInfo() {
    _isOutdated = std::exchange(_isCollecting, true);
    if (_isOutdated) return;
    _worker.run(describeComputer, [this](DeviceUpdate device) {
        _isCollecting = false;
        if (_isOutdated) return sendDeviceInfo();
        device.DeviceName = _params.getValue(param::DeviceName);
        _logger.info("Sending device info of: %s", toJson(device).c_str());
        send(device);
        // After a full description, the servers take the device for free.
        if (_isInSession) send(InSessionUpdate{true});
    });
}

void DeviceReporter::sendInSession(bool isInSession) {
    _isInSession = isInSession;
    send(InSessionUpdate{isInSession});
}

void DeviceReporter::sendLocked(bool isLocked) {
    send(LockedUpdate{isLocked});
    if (_isCollecting) sendDeviceInfo();
}

void DeviceReporter::sendLastLoggedInUser(const std::wstring& user) {
    send(LastLoggedInUserUpdate{user});
}

} // namespace solvane::unattended
