#include "session/MessageComposer.h"

#include <catch2/catch.hpp>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "support/Built.h"
#include "support/TestMachine.h"
#include "text/Base64.h"

using namespace solvane::service;
using namespace messagecomposer;
using namespace SolvaneProtocol;
using interprocess::ipcmessages::FatalError;
using Autologon = ISessionController::AutologonEvent;

TEST_CASE("The servers find every field of the client's messages under its number") {
    const Hello hello{"4711", false, "PC", "10.0.0.1", "0a1b", {}, false, false};
    const Hello fullHello{"4711", true, "", "", "", {5, 7}, true, true};
    const auto control = RemoteAccessType::RemoteControl;
    const auto view = RemoteAccessType::RemoteView;
    common::FileTransferInfo offered;
    offered.guid = "id";
    offered.name = "notes.txt";
    offered.size = 1'048'575;
    auto requested = offered;
    offered.isAutoDownload = false;
    const std::pair<const char*, Bytes> messages[] = {
        {"Heartbeat", ComposeHeartbeat()},
        {"Hello", ComposeConnectToSession(hello)},
        {"FullHello", ComposeConnectToSession(fullHello)},
        {"CustomerRebooting", ComposeCustomerRebooting("4711")},
        {"CustomerEndedSession", ComposeCustomerEndedSession("4711")},
        {"MediaSessionMessage", ComposeMediaSessionMessage("4711", "{}")},
        {"ChatMessage", ComposeChatMessage("4711", "Grüße")},
        {"ScreenSharePaused", ComposeSendCustomerScreenShareCommand("4711", true, control)},
        {"ScreenShareResumed", ComposeSendCustomerScreenShareCommand("4711", false, view)},
        {"UnattendedInstallStarted", ComposeUnattendedInstallStatus(UnattendedInstallState::Started)},
        {"UnattendedInstallFailed", ComposeUnattendedInstallStatus(UnattendedInstallState::Failed)},
        {"ResetMediaConnection", ComposeResetMediaConnection()},
        {"ClipboardChanged", ComposeClipboardChanged("")},
        {"AutologonInjected", ComposeAutologonStatus(Autologon::CredentialsInjected)},
        {"AutologonLocked", ComposeAutologonStatus(Autologon::StationLocked)},
        {"AutologonLoggedOff", ComposeAutologonStatus(Autologon::UserLoggedOff)},
        {"RemoteControlRunning", ComposeRemoteControlState(std::nullopt)},
        {"InputFails", ComposeRemoteControlState(RemoteControlPauseReason::InputFailure)},
        {"CustomerControls", ComposeRemoteControlState(RemoteControlPauseReason::CustomerControlling)},
        {"ScreenLocked", ComposeLoginScreenEvent(LoginScreenChange::Locked)},
        {"SignedIn", ComposeLoginScreenEvent(LoginScreenChange::SignedIn)},
        {"InitFailed", ComposeComponentFailureMessage(FatalError::Type::InitFailed, "broken")},
        {"EventBlockSenderFailure",
         ComposeComponentFailureMessage(FatalError::Type::EventBlockSenderFailure, "")},
        {"CredentialsNeeded",
         ComposeServiceStatus(solvane::service::CredentialsNeeded{CredentialsReason::NotAnAdministrator})},
        {"WaitingForUac", ComposeServiceStatus(solvane::service::WaitingForCustomerToAcceptUAC{})},
        {"ElevationStarted", ComposeServiceStatus(solvane::service::ElevationStarted{})},
        {"ElevationFailed", ComposeServiceStatus(solvane::service::ElevationFailed{false})},
        {"ElevationDeclined", ComposeServiceStatus(solvane::service::ElevationFailed{true})},
        {"AlreadyElevated", ComposeServiceStatus(solvane::service::AlreadyElevated{})},
        {"V4CredentialsAvailable", ComposeV4CredentialsAvailable("domain", "user")},
        {"V4CredentialsUnavailable", ComposeV4CredentialsUnavailable()},
        {"ForcedSessionTakeover", ComposeForcedSessionTakeover()},
        {"Blanked", ComposeBlankScreenResult(true)},
        {"NotBlanked", ComposeBlankScreenResult(false)},
        {"PermissionAccepted", ComposeRemoteControlPermissionResponse(false, false)},
        {"PermissionDenied", ComposeRemoteControlPermissionResponse(true, false)},
        {"NobodyToAsk", ComposeRemoteControlPermissionResponse(true, true)},
        {"WallpaperFailed", ComposeWallpaperResult(false)},
        {"FolderFailure", ComposeFolderContent({"C:\\", {}, common::FMFolderContent::Result::Failed})},
        {"FolderContent", ComposeFolderContent({"/./", {{"etc", -1, -1, true}, {"swap", 5'000'000'000, 7}}})},
        {"FileOffered", ComposeFileOffered("4711", offered)},
        {"FileForTheTaking", ComposeFileOffered("4711", requested)},
        {"FileUploaded", ComposeFileUploaded("4711", "id")},
        {"FileDownloadStarted", ComposeFileDownloadStarted("4711", "id")},
        {"FileTransferCancelled", ComposeFileTransferCancelled("4711", "id")},
        {"FilesDeclined", ComposeFileBrowserPermission(FileBrowserPermissionState::Declined)},
        {"SystemInformation", ComposeSystemInformation(ProcessorUsage{12.5})},
    };

    const TestMachine machine;
    const auto file = machine.folder() / "messages";
    {
        std::ofstream out(file);
        for (const auto& [name, bytes] : messages)
            out << name << ' ' << common::util::toHex(bytes.data(), bytes.size()) << '\n';
    }
    CHECK(std::system(("/usr/bin/python3 " + built("tests/messages.py") + ' ' + file.string()).c_str()) == 0);
}
