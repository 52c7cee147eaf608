#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "system/ApplicationType.h"

// What the component test sends to the client's processes, and what it waits for. Only processes that are
// built for the test listen to it.
namespace interprocess::ipcmessages {

// The changes of a Windows session as the component test counts them, unlike the events inside a process.
enum class SessionChange : std::int32_t { None, ScreenLock, ScreenUnlock, SignOut, SignIn, EndSession };
struct ScreenLockEvent {
    SessionChange lockEvent = SessionChange::None;
};

// The answer that simulated windows give to one of their questions from now on.
struct ChangeMockUiAnswer {
    std::int32_t component = 5;
    bool answer = false;
};
struct ChangeMockUnattendedUiAnswer {
    std::int32_t component = 5;
    bool answer = false;
};

// What the customer does.
struct SimulateCredentialsStored {
    std::wstring username;
    std::wstring password;
};
struct SimulateRevokeCredentials {};
struct SimulateUserUninstall {};
struct SimulateSessionJoinWithPinCode {
    std::string pinCode;
};
struct EndSessionRequest {};

// Traffic that the test puts in the place of the servers'.
struct MockConnectionMessage {
    std::vector<std::uint8_t> message;
};
struct MockUnattendedConnectionMessage {
    std::vector<std::uint8_t> message;
};
struct MockDataChannelMessage {
    std::string message;
};
struct MockConnectionRequest {
    helper::ApplicationType appType = helper::ApplicationType::None;
    std::string url;
};
struct MockHttpRequest {
    // The answer has the same id.
    std::uint16_t id = 0;
    std::string url;
    std::int32_t op = 0;
    std::map<std::string, std::string> headers;
    std::string body;
    std::string contentType;
};
struct MockHttpFileTransfer {
    std::string url;
    std::string filePath;
};
struct MockHttpResponse {
    std::uint16_t id = 0;
    std::vector<std::uint8_t> response;
    std::map<std::string, std::string> responseHeaders;
};
struct MockRebootRequest {};

// What a process has done.
struct CheckPointReached {
    std::string checkPoint;
};
struct UnattendedComponentsConnected {};
struct AttendedComponentsConnected {};
struct CtrlAltDelInjected {};
struct RCEventApplied {
    std::uint32_t unicodeChar = 0;
    std::uint32_t transportKeyCode = 0;
    bool pressDown = false;
};
struct RecordingStarted {};
struct MockLocalStreamStatus {
    std::int32_t status = 0;
};
struct PickedUpReceived {};
struct AwsHealthCheckStarted {};

} // namespace interprocess::ipcmessages
