#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "common/FMFolderContent.h"
#include "common/FileTransferInfo.h"
#include "connection/IConnectionController.h"
#include "interprocess/messages/RemoteControlMessages.h"
#include "session/ISessionController.h"
#include "session/SystemData.h"
#include "session/protocol/backend_generated.h"

// Writes the client's messages to the servers. Any thread may call these functions.
namespace solvane::service::messagecomposer {

using common::Bytes;
using SolvaneProtocol::Session::RemoteAccessTypes::RemoteAccessType;

struct Hello {
    std::string sessionId;
    bool isService = false;
    std::string hostName;
    std::string ipAddresses;
    std::string macAddresses;
    std::vector<std::int16_t> supportedFeatures;
    bool isPremium = false;
    bool isUserSessionAvailable = false;
};
Bytes ComposeConnectToSession(const Hello& hello);
Bytes ComposeHeartbeat();

// What happens in the session.
Bytes ComposeCustomerRebooting(const std::string& sessionId);
Bytes ComposeCustomerEndedSession(const std::string& sessionId);
Bytes ComposeChatMessage(const std::string& sessionId, const std::string& text);
Bytes ComposeMediaSessionMessage(const std::string& sessionId, const std::string& signal);
Bytes ComposeSendCustomerScreenShareCommand(const std::string& sessionId, bool isPaused,
                                            RemoteAccessType type);

// How things stand on this side.
// Empty for a number that JSON can't express.
Bytes ComposeSystemInformation(const platform::SystemData& data);
Bytes ComposeServiceStatus(const ServiceStatus& status);
Bytes ComposeUnattendedInstallStatus(SolvaneProtocol::UnattendedInstallState status);
Bytes ComposeRemoteControlPermissionResponse(bool declined, bool noUser);
// Running when there is no reason for a pause.
Bytes ComposeRemoteControlState(std::optional<SolvaneProtocol::RemoteControlPauseReason> pause);
Bytes ComposeLoginScreenEvent(SolvaneProtocol::LoginScreenChange change);
// Empty for a type that the servers have no number for.
Bytes ComposeComponentFailureMessage(interprocess::ipcmessages::FatalError::Type type,
                                     const std::string& message);
Bytes ComposeV4CredentialsAvailable(const std::string& domain, const std::string& user);
Bytes ComposeV4CredentialsUnavailable();
Bytes ComposeAutologonStatus(ISessionController::AutologonEvent event);
Bytes ComposeClipboardChanged(const std::string& text);
Bytes ComposeResetMediaConnection();
Bytes ComposeForcedSessionTakeover();
Bytes ComposeBlankScreenResult(bool isBlanked);
Bytes ComposeWallpaperResult(bool succeeded);

// For the technician's file browser.
Bytes ComposeFileBrowserPermission(SolvaneProtocol::FileBrowserPermissionState state);
Bytes ComposeFolderContent(const common::FMFolderContent& content);

// What has come of a file on this side.
Bytes ComposeFileOffered(const std::string& sessionId, const common::FileTransferInfo& info);
Bytes ComposeFileUploaded(const std::string& sessionId, const std::string& guid);
Bytes ComposeFileDownloadStarted(const std::string& sessionId, const std::string& guid);
Bytes ComposeFileTransferCancelled(const std::string& sessionId, const std::string& guid);

} // namespace solvane::service::messagecomposer
