#include "interprocess/IpcMessage.h"

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "interprocess/IpcMessageHandlers.h"

using namespace interprocess::ipcmessages;

namespace {

// All messages in the order of the variant. No member has its default value.
const std::string messages[] = {
    R"({"description":"description","from":"from","$":"ProxyPasswordRequest"})",
    R"({"from":"from","username":"Gü😀","password":"Gü😀","cancelled":true,"description":"description","$":"ProxyPasswordResponse"})",
    R"({"agentName":"agentName","questionId":"questionId","$":"UnattendedPermissionRequest"})",
    R"({"decline":true,"timeout":true,"questionId":"questionId","$":"UnattendedPermissionResponse"})",
    R"({"agentName":"agentName","questionId":"questionId","isSilenceNo":true,"$":"RemoteControlPermissionRequest"})",
    R"({"decline":true,"timeout":true,"questionId":"questionId","$":"RemoteControlPermissionResponse"})",
    R"({"permissionsGranted":true,"$":"StartRemoteControlRequest"})",
    R"({"res":2,"$":"StartRemoteControlResponse"})",
    R"({"$":"StopRemoteControl"})",
    R"({"$":"InputFailStateRequest"})",
    R"({"fail":true,"$":"InputFailStateResponse"})",
    R"({"browser":"browser","url":"url","$":"OpenUrlRequest"})",
    R"({"message":"message","$":"MediaOffer"})",
    R"({"message":"message","$":"MediaAnswer"})",
    R"({"address":"address","port":65535,"user":"user","password":"password","$":"ProxyInfo"})",
    R"({"$":"RebootByUser"})",
    R"({"logoff":true,"$":"CustomerCloseRequest"})",
    R"({"$":"ProcessVersionRequest"})",
    R"({"version":"version","$":"ProcessVersionResponse"})",
    R"({"finalQuit":false,"uninstallNecessary":true,"$":"QuitRequest"})",
    R"({"$":"CtrlAltDelRequest"})",
    R"({"agentName":"agentName","questionId":"questionId","$":"FileBrowserPermissionRequest"})",
    R"({"decline":true,"timeout":true,"questionId":"questionId","$":"FileBrowserPermissionResponse"})",
    R"({"path":"path","$":"FileSendRequest"})",
    R"({"filePath":"filePath","fileGuid":"fileGuid","$":"FileTransferFinished"})",
    R"({"state":2,"$":"ConsoleStateChangedRequest"})",
    R"({"enable":true,"$":"EnableClipboardSyncRequest"})",
    R"({"text":"text","forcePaste":true,"$":"SetTextClipboardRequest"})",
    R"({"forcePaste":true,"$":"SetTextClipboardResponse"})",
    R"({"$":"ForcePasteRequest"})",
    R"({"text":"text","copiedAfter":5,"$":"ClipboardChanged"})",
    R"({"$":"PauseRcRequest"})",
    R"({"$":"ResumeRcRequest"})",
    R"({"$":"ResetRcPauseRequest"})",
    R"({"minKbps":-2147483648,"maxKbps":-2147483648,"$":"VideoBandwidthEstimateRequest"})",
    R"({"maxQp":2,"$":"VideoMaxQuantizationRequest"})",
    R"({"state":6,"monitorIDs":[1,4294967295],"monitorRects":[{"_left":-1920,"_top":0,"_right":0,)"
    R"("_bottom":1080},{"_left":0,"_top":-1,"_right":2147483647,"_bottom":-2147483648}],)"
    R"("allMonitorId":4294967294,"$":"DisplayChanged"})",
    R"({"command":{"level":4,"$":"SetLogLevel"},"$":"DiagCommand"})",
    R"({"lockEvent":2,"$":"ScreenLockEvent"})",
    R"({"type":2,"component":2,"requiredAction":2,"message":"message","$":"FatalError"})",
    R"({"command":2,"$":"ScreenBlankingCommand"})",
    R"({"blanked":false,"$":"ScreenBlankingResult"})",
    R"({"time":1700000000123,"messageId":"messageId","sender":"sender",)"
    R"("message":{"sensitive":"message"},"ownMessage":true,"history":true,"$":"ChatMessage"})",
    R"({"time":1700000000123,"messageId":"messageId","type":2,"message":2,"args":["one",""],)"
    R"("$":"SystemMessage"})",
    R"({"$":"AllPermissionsGranted"})",
    R"({"inProgress":true,"$":"CustomerControllingAction"})",
    R"({"state":2,"$":"ScreenShare"})",
    R"({"pinCode":"pinCode","$":"CustomerJoinSessionRequest"})",
    R"({"$":"CustomerUninstallRequest"})",
    R"({"sessionIsRunning":true,"$":"SessionStateChanged"})",
    R"({"status":2,"$":"AppletDownloadStatus"})",
    R"({"username":{"sensitive":"username😀"},"password":{"sensitive":"password😀"},)"
    R"("$":"StoreAutologonCredentials"})",
    R"({"$":"RevokeAutologonCredentials"})",
    R"({"$":"AutologonCredentialsStored"})",
    R"({"$":"AutologonCredentialsRevoked"})",
    R"({"$":"MediaSessionCreating"})",
    R"({"$":"MediaSessionCreated"})",
    R"({"connectionState":2,"$":"AttendedConnectionState"})",
    R"({"component":2,"answer":true,"$":"ChangeMockUiAnswer"})",
    R"({"component":2,"answer":true,"$":"ChangeMockUnattendedUiAnswer"})",
    R"({"username":"Gü😀","password":"Gü😀","$":"SimulateCredentialsStored"})",
    R"({"$":"SimulateRevokeCredentials"})",
    R"({"$":"SimulateUserUninstall"})",
    R"({"pinCode":"pinCode","$":"SimulateSessionJoinWithPinCode"})",
    R"({"message":[0,127,255],"$":"MockConnectionMessage"})",
    R"({"message":[0,127,255],"$":"MockUnattendedConnectionMessage"})",
    R"({"message":"message","$":"MockDataChannelMessage"})",
    R"({"checkPoint":"checkPoint","$":"CheckPointReached"})",
    R"({"appType":2,"url":"url","$":"MockConnectionRequest"})",
    R"({"id":65535,"url":"url","op":2,"headers":{"Accept":"*/*","Host":"a"},"body":"body",)"
    R"("contentType":"contentType","$":"MockHttpRequest"})",
    R"({"url":"url","filePath":"filePath","$":"MockHttpFileTransfer"})",
    R"({"id":65535,"response":[0,127,255],"responseHeaders":{"Accept":"*/*","Host":"a"},)"
    R"("$":"MockHttpResponse"})",
    R"({"$":"MockRebootRequest"})",
    R"({"$":"UnattendedComponentsConnected"})",
    R"({"$":"AttendedComponentsConnected"})",
    R"({"$":"CtrlAltDelInjected"})",
    R"({"$":"EndSessionRequest"})",
    R"({"unicodeChar":4294967294,"transportKeyCode":4294967294,"pressDown":true,"$":"RCEventApplied"})",
    R"({"$":"RecordingStarted"})",
    R"({"status":2,"$":"UpdateStatusChanged"})",
    R"({"status":2,"$":"MockLocalStreamStatus"})",
    R"({"$":"PickedUpReceived"})",
    R"({"info":{"sender":"Ann","cancelledBy":"Bob","path":"/tmp/a b.txt","name":"a b.txt",)"
    R"("size":5000000000,"progress":4999999999,"guid":"g-1","transferType":0,"status":1,)"
    R"("isAutoDownload":false,"time":1700000000123,"problem":5},"history":true,"$":"FileTransferItem"})",
    R"({"fileGuid":"fileGuid","$":"FileTransferCancelled"})",
    R"({"fileGuid":"fileGuid","path":"path","replacedTime":5,"$":"FileTransferDownload"})",
    R"({"state":2,"$":"ConnectionStateChanged"})",
    R"({"$":"AwsHealthCheckStarted"})",
    R"({"areOpen":true,"$":"QuestionsOnScreen"})",
    R"({"isThere":true,"seesScreen":true,"isRefused":true,"technician":"Ann",)"
    R"("$":"TechnicianAccess"})",
};

std::string under(const std::string& record) {
    return R"({"message":)" + record + "}";
}

} // namespace

TEST_CASE("every message is read and written in exactly this text") {
    REQUIRE(std::size(messages) == std::variant_size_v<AnyMessage>);
    for (std::size_t i = 0; i < std::size(messages); ++i) {
        CAPTURE(messages[i]);
        const auto message = persistence::json_deserialize(under(messages[i]));
        REQUIRE(message);
        CHECK(message->index() == i);
        CHECK(persistence::json_serialize(*message) == under(messages[i]));
    }
}

TEST_CASE("members that the sender left out have their defaults") {
    const auto [name, members] = GENERATE(table<std::string, std::string>({
        {"QuitRequest", R"("finalQuit":true,"uninstallNecessary":false)"},
        {"DisplayChanged", R"("state":3,"monitorIDs":[],"monitorRects":[],"allMonitorId":4294967295)"},
        {"DiagCommand", R"("command":{"level":0,"$":"SetLogLevel"})"},
        {"FatalError", R"("type":5,"component":1,"requiredAction":2,"message":"")"},
        {"ScreenBlankingResult", R"("blanked":true)"},
        {"ChangeMockUiAnswer", R"("component":5,"answer":false)"},
        {"ChangeMockUnattendedUiAnswer", R"("component":5,"answer":false)"},
        {"AttendedConnectionState", R"("connectionState":0)"},
        {"ProxyInfo", R"("address":"","port":0,"user":"","password":"")"},
        {"FileBrowserPermissionResponse", R"("decline":false,"timeout":false)"},
    }));
    const std::string tag = R"("$":")" + name + "\"}";
    const auto message = persistence::json_deserialize(under("{" + tag));
    REQUIRE(message);
    CHECK(persistence::json_serialize(*message) == under("{" + members + "," + tag));
}

TEST_CASE("a new file transfer is stored without asking and knows its time") {
    const common::FileTransferInfo info;
    CHECK(info.isAutoDownload);
    CHECK(info.transferType == common::TransferType::Unknown);
    CHECK(info.status == common::FileTransferInfo::Status::Unknown);
    CHECK(info.time > 1'700'000'000'000);
}

TEST_CASE("characters beyond U+FFFF survive, whether paired or not") {
    ProxyPasswordResponse response;
    response.username = L"a\U0001F600b";
    response.password = {L'a', wchar_t(0xD83D), wchar_t(0xDE00), L'b'};
    const auto message = persistence::json_deserialize(persistence::json_serialize(response));
    REQUIRE(message);
    CHECK(std::get<ProxyPasswordResponse>(*message).username == L"a\U0001F600b");
    CHECK(std::get<ProxyPasswordResponse>(*message).password == L"a\U0001F600b");
}

TEST_CASE("a text that carries no message never becomes one") {
    const auto text =
        GENERATE(R"({"message":)", "{}", "[]", "3", R"({"message":null})", R"({"message":{}})",
                 R"({"message":{"$":"quitrequest"}})", R"({"message":{"$":"QuitRequest","finalQuit":1}})",
                 R"({"message":{"$":"DiagCommand","command":{"$":"QuitRequest"}}})");
    CAPTURE(text);
    CHECK_FALSE(persistence::json_deserialize(text));
    IpcMessage message = StopRemoteControl{};
    CHECK_FALSE(persistence::json_deserialize(text, message));
    CHECK(std::holds_alternative<StopRemoteControl>(message));
}

TEST_CASE("a message is only accepted from the processes that may send it") {
    using Kind = helper::ApplicationType;
    std::string heard;
    interprocess::IpcMessageHandlers handlers;
    for (const auto from : {Kind::Attended, Kind::ProcessChecker}) {
        handlers.on<QuitRequest>(from, [&, from](const QuitRequest&) {
            heard += helper::toString(from) + std::string(" quits ");
        });
    }
    handlers.on<OpenUrlRequest>(Kind::Attended, [&](const OpenUrlRequest& request) { heard += request.url; });
    common::Logger logger("test");
    for (const IpcMessage& message : {IpcMessage(QuitRequest{}), IpcMessage(OpenUrlRequest{"", "page"}),
                                      IpcMessage(StopRemoteControl{})}) {
        for (const auto from : {Kind::AttendedUi, Kind::ProcessChecker, Kind::Attended})
            handlers.handle(from, persistence::json_serialize(message), logger);
    }
    CHECK(heard == "ProcessChecker quits Attended quits page");
}

TEST_CASE("monitors are paired with their rectangles, or not reported at all") {
    DisplayChanged display;
    display.monitorIDs = {7, 3};
    display.monitorRects = {{0, 1, 2, 3}};
    CHECK(display.GetMonitorList().empty());
    display.monitorRects.push_back({4, 5, 6, 7});
    const auto monitors = display.GetMonitorList();
    REQUIRE(monitors.size() == 2);
    CHECK(monitors[0].id == 7);
    CHECK(monitors[1].id == 3);
    CHECK(monitors[1].bottom == 7);
}
