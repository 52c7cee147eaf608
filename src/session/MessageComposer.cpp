#include "session/MessageComposer.h"

#include <boost/assert.hpp>

#include "text/json/JsonRecord.h"

namespace SolvaneProtocol {
namespace {

using Builder = flatbuffers::FlatBufferBuilder;
namespace filetransfer = FileTransfer::FileTransferEvents;

template <typename Payload>
common::Bytes buildMessageBuffer(Builder& builder, flatbuffers::Offset<Payload> payload) {
    builder.Finish(CreateClientMessage(builder, ClientPayloadTraits<Payload>::enum_value, payload.Union()));
    return {builder.GetBufferPointer(), builder.GetBufferPointer() + builder.GetSize()};
}

template <typename Event>
common::Bytes buildSessionEvent(Builder& builder, const std::string& sessionId,
                                flatbuffers::Offset<Event> event) {
    const auto id = builder.CreateString(sessionId);
    return buildMessageBuffer(
        builder, CreateCustomerSessionEventPayload(builder, id, CustomerSessionEventTraits<Event>::enum_value,
                                                   event.Union()));
}

template <typename Event>
common::Bytes buildFileTransferEvent(Builder& builder, const std::string& sessionId,
                                     flatbuffers::Offset<Event> event) {
    return buildSessionEvent(
        builder, sessionId,
        filetransfer::CreateFileTransferEventPayload(
            builder, filetransfer::FileTransferEventTraits<Event>::enum_value, event.Union()));
}

template <typename Status>
common::Bytes buildStatus(Builder& builder, flatbuffers::Offset<Status> status) {
    return buildMessageBuffer(
        builder,
        CreateCustomerStatusPayload(builder, CustomerStatusTraits<Status>::enum_value, status.Union()));
}

template <typename State>
common::Bytes buildServiceStatus(Builder& builder, flatbuffers::Offset<State> state) {
    return buildStatus(
        builder, CreateServiceStatus(builder, ServiceStatusValueTraits<State>::enum_value, state.Union()));
}

template <typename Response>
common::Bytes buildFileBrowserResponse(Builder& builder, flatbuffers::Offset<Response> response) {
    return buildMessageBuffer(
        builder, CreateFileBrowserResponsePayload(builder, FileBrowserResponseTraits<Response>::enum_value,
                                                  response.Union()));
}

} // namespace
} // namespace SolvaneProtocol

namespace solvane::service::messagecomposer {

using namespace SolvaneProtocol;
using interprocess::ipcmessages::FatalError;

namespace {

auto createState(Builder& builder, const service::CredentialsNeeded& needed) {
    return CreateCredentialsNeeded(builder, needed.reason);
}
auto createState(Builder& builder, const service::WaitingForCustomerToAcceptUAC&) {
    return CreateWaitingForCustomerToAcceptUAC(builder);
}
auto createState(Builder& builder, const service::ElevationStarted&) {
    return CreateElevationStarted(builder);
}
auto createState(Builder& builder, const service::ElevationFailed& failed) {
    return CreateElevationFailed(builder, failed.customerDeclined);
}
auto createState(Builder& builder, const service::AlreadyElevated&) {
    return CreateAlreadyElevated(builder);
}

} // namespace

Bytes ComposeConnectToSession(const Hello& hello) {
    constexpr std::int32_t reservedNumber = 2;
    Builder builder;
    const auto sessionId = builder.CreateString(hello.sessionId);
    const auto reservedText = builder.CreateString("");
    const auto hostName = builder.CreateString(hello.hostName);
    const auto ipAddresses = builder.CreateString(hello.ipAddresses);
    const auto macAddresses = builder.CreateString(hello.macAddresses);
    const auto features = builder.CreateVector(hello.supportedFeatures);
    return buildMessageBuffer(
        builder, CreateConnectToSession(builder, sessionId, reservedText, reservedNumber, hello.isService,
                                        hostName, ipAddresses, macAddresses, features, hello.isPremium,
                                        hello.isUserSessionAvailable));
}

Bytes ComposeHeartbeat() {
    Builder builder;
    return buildMessageBuffer(builder, CreateHeartbeat(builder));
}

Bytes ComposeCustomerRebooting(const std::string& sessionId) {
    Builder builder;
    return buildSessionEvent(builder, sessionId, CreateCustomerRebooting(builder));
}

Bytes ComposeCustomerEndedSession(const std::string& sessionId) {
    Builder builder;
    return buildSessionEvent(builder, sessionId, CreateCustomerEndedSession(builder));
}

Bytes ComposeChatMessage(const std::string& sessionId, const std::string& text) {
    Builder builder;
    return buildSessionEvent(builder, sessionId, CreateChatMessage(builder, builder.CreateString(text)));
}

Bytes ComposeMediaSessionMessage(const std::string& sessionId, const std::string& signal) {
    Builder builder;
    const auto value = CreateMediaSignal(builder, builder.CreateString(signal)).Union();
    return buildSessionEvent(
        builder, sessionId, CreateMediaSessionMessage(builder, MediaSessionMessageValue::MediaSignal, value));
}

Bytes ComposeSendCustomerScreenShareCommand(const std::string& sessionId, bool isPaused,
                                            RemoteAccessType type) {
    Builder builder;
    const auto table =
        isPaused ? CreatePauseScreenShare(builder).Union() : CreateResumeScreenShare(builder).Union();
    return buildSessionEvent(
        builder, sessionId,
        CreateCustomerScreenShareCommand(
            builder, isPaused ? ScreenShareCommand::PauseScreenShare : ScreenShareCommand::ResumeScreenShare,
            table, type));
}

Bytes ComposeSystemInformation(const platform::SystemData& data) {
    const auto json = persistence::serializeUnder("data", data);
    if (json.empty()) return {};
    Builder builder;
    const auto text = builder.CreateString(json);
    return buildStatus(builder, CreateSystemInformation(builder, text));
}

Bytes ComposeServiceStatus(const service::ServiceStatus& status) {
    Builder builder;
    return std::visit(
        [&builder](const auto& state) { return buildServiceStatus(builder, createState(builder, state)); },
        status);
}

Bytes ComposeUnattendedInstallStatus(UnattendedInstallState status) {
    Builder builder;
    return buildStatus(builder, CreateUnattendedInstallStatus(builder, status));
}

Bytes ComposeRemoteControlPermissionResponse(bool declined, bool noUser) {
    const auto given = declined ? PermissionResponse::Denied : PermissionResponse::Accepted;
    Builder builder;
    return buildStatus(
        builder, CreateRemoteControlPermissionResponse(builder, noUser ? PermissionResponse::NoUser : given));
}

Bytes ComposeRemoteControlState(std::optional<RemoteControlPauseReason> pause) {
    Builder builder;
    const auto state = pause ? CreateRemoteControlPaused(builder, *pause).Union()
                             : CreateRemoteControlRunning(builder).Union();
    return buildStatus(builder,
                       CreateRemoteControlState(builder,
                                                pause ? RemoteControlStateValue::RemoteControlPaused
                                                      : RemoteControlStateValue::RemoteControlRunning,
                                                state));
}

Bytes ComposeLoginScreenEvent(LoginScreenChange change) {
    Builder builder;
    return buildStatus(builder, CreateLoginScreenEvent(builder, change));
}

Bytes ComposeComponentFailureMessage(FatalError::Type type, const std::string& message) {
    // By our number. The servers have the second and the third the other way round.
    static constexpr std::int16_t wireTypes[] = {0, 2, 1, 3, 4};
    const auto index = static_cast<std::size_t>(type);
    BOOST_ASSERT_MSG(index < std::size(wireTypes), "Not handled type in ComposeComponentFailureMessage!");
    if (index >= std::size(wireTypes)) return {};
    Builder builder;
    return buildStatus(builder,
                       CreateComponentFailure(builder, wireTypes[index], builder.CreateString(message)));
}

Bytes ComposeV4CredentialsAvailable(const std::string& domain, const std::string& user) {
    Builder builder;
    const auto domainText = builder.CreateString(domain);
    return buildStatus(builder,
                       CreateV4CredentialsAvailable(builder, domainText, builder.CreateString(user)));
}

Bytes ComposeV4CredentialsUnavailable() {
    Builder builder;
    return buildStatus(builder, CreateV4CredentialsUnavailable(builder));
}

Bytes ComposeAutologonStatus(ISessionController::AutologonEvent event) {
    // By our number. The servers have the second and the third the other way round.
    static constexpr std::int32_t wireValues[] = {0, 2, 1};
    Builder builder;
    return buildStatus(builder, CreateAutologonStatus(builder, wireValues[static_cast<std::size_t>(event)]));
}

Bytes ComposeClipboardChanged(const std::string& text) {
    Builder builder;
    return buildStatus(builder, CreateClipboardChanged(builder, builder.CreateString(text)));
}

Bytes ComposeResetMediaConnection() {
    Builder builder;
    return buildStatus(builder, CreateResetMediaConnection(builder));
}

Bytes ComposeForcedSessionTakeover() {
    Builder builder;
    return buildStatus(builder, CreateForcedSessionTakeover(builder));
}

Bytes ComposeBlankScreenResult(bool isBlanked) {
    Builder builder;
    return buildStatus(builder, CreateBlankScreenResult(builder, isBlanked));
}

Bytes ComposeWallpaperResult(bool succeeded) {
    Builder builder;
    return buildStatus(builder, CreateWallpaperResult(builder, succeeded));
}

Bytes ComposeFileBrowserPermission(FileBrowserPermissionState state) {
    Builder builder;
    return buildFileBrowserResponse(builder, CreateFileBrowserPermission(builder, state));
}

Bytes ComposeFolderContent(const common::FMFolderContent& content) {
    Builder builder;
    std::vector<flatbuffers::Offset<FolderEntry>> entries;
    entries.reserve(content.entries.size());
    for (const auto& item : content.entries) {
        const auto name = builder.CreateString(item.name);
        const auto entry = item.isFolder ? CreateFolderItem(builder, name).Union()
                                         : CreateFileEntry(builder, name, item.size, item.time).Union();
        const auto type = item.isFolder ? FolderEntryValue::FolderItem : FolderEntryValue::FileEntry;
        entries.push_back(CreateFolderEntry(builder, type, entry));
    }
    const auto path = builder.CreateString(content.path);
    return buildFileBrowserResponse(builder,
                                    CreateFolderContent(builder, path, 0, 0, builder.CreateVector(entries),
                                                        static_cast<FolderResult>(content.result)));
}

Bytes ComposeFileOffered(const std::string& sessionId, const common::FileTransferInfo& info) {
    constexpr std::int64_t kibibyte = 1024;
    Builder builder;
    const auto guid = builder.CreateString(info.guid);
    const auto name = builder.CreateString(info.name);
    return buildFileTransferEvent(
        builder, sessionId,
        filetransfer::CreateFileOffered(builder, guid, name, static_cast<std::int32_t>(info.size / kibibyte),
                                        info.isAutoDownload));
}

Bytes ComposeFileUploaded(const std::string& sessionId, const std::string& guid) {
    Builder builder;
    return buildFileTransferEvent(builder, sessionId,
                                  filetransfer::CreateFileUploaded(builder, builder.CreateString(guid)));
}

Bytes ComposeFileDownloadStarted(const std::string& sessionId, const std::string& guid) {
    Builder builder;
    return buildFileTransferEvent(
        builder, sessionId, filetransfer::CreateFileDownloadStarted(builder, builder.CreateString(guid)));
}

Bytes ComposeFileTransferCancelled(const std::string& sessionId, const std::string& guid) {
    Builder builder;
    return buildFileTransferEvent(
        builder, sessionId, filetransfer::CreateFileTransferCancelled(builder, builder.CreateString(guid)));
}

} // namespace solvane::service::messagecomposer
