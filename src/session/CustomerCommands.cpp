// What a technician can have done at the customer's.

#include "session/EncryptedString.h"
#include "session/IncomingMessages.h"
#include "session/MessageComposer.h"
#include "session/SessionController.h"

namespace solvane::service {

using namespace messagecomposer;
using Event = ISessionController::Event;
using Client = ISessionControllerClient;

bool IncomingMessages::mayChangeComputer(const char* command) const {
    if (!_params.isTechnicianKeptOut()) return true;
    _logger.warning("%s is refused: the customer has declined remote control, or has paused it", command);
    return false;
}

void IncomingMessages::addCustomerCommands() {
    using namespace customercommands;
    auto& commands = _customerCommands;

    commands.on<RemoteControlPermissionRequest>([this](const RemoteControlPermissionRequest& request) {
        if (request.technician_name()) _technicianName = request.technician_name()->str();
        _session.post(Event::RemoteControlPermissionRequest, _technicianName);
    });
    commands.on<SetClipboardText>([this](const SetClipboardText& command) {
        // A number that the customer is about to paste would be another one.
        if (!mayChangeComputer("A text for the clipboard")) return;
        const auto text = flatbuffers::GetString(command.text());
        _session.notify(&Client::onSessionControllerSetClipboardText, text, command.force_paste());
    });

    commands.on<StartSystemInfoPolling>(
        [this](const StartSystemInfoPolling&) { _session.post(Event::ReceiveStartSystemInfoPolling); });
    commands.on<StopSystemInfoPolling>(
        [this](const StopSystemInfoPolling&) { _session.post(Event::ReceiveStopSystemInfoPolling); });
    commands.on<ServiceModeRequest>([this](const ServiceModeRequest& request) {
        if (!mayChangeComputer("Service mode")) return _session.sendServiceStatus(ElevationFailed{true});
        std::string password = flatbuffers::GetCstring(request.password());
        _session.notify(&Client::onSessionControllerServiceModeRequest,
                        flatbuffers::GetCstring(request.username()), password);
        wipe(password);
    });
    commands.on<UnattendedInstallRequest>([this](const UnattendedInstallRequest& request) {
        _session.notify(&Client::onSessionControllerUnattendedInstallRequest,
                        flatbuffers::GetCstring(request.download_url()),
                        flatbuffers::GetCstring(request.additional_cmd_args()));
    });
    commands.on<CheckVDKV4StoredCredentials>([this](const CheckVDKV4StoredCredentials& command) {
        std::string text = flatbuffers::GetCstring(command.credential());
        const auto key = std::make_shared<EncryptedString>(text);
        wipe(text);
        _session.notify(&Client::onSessionControllerCheckV4Credentials, key);
    });
    commands.on<InjectVDKV4Credentials>([this](const InjectVDKV4Credentials&) {
        _logger.debug("Inject vdkv4 credentials arrived");
        if (!mayChangeComputer("A sign-in")) return;
        _session.notify(&Client::onSessionControllerInjectV4Credentials);
    });
    commands.on<SetBlankScreen>([this](const SetBlankScreen& command) {
        _session.notify(command.blank() ? &Client::onSessionControllerStartScreenBlanking
                                        : &Client::onSessionControllerStopScreenBlanking);
    });
    commands.on<ToggleWallpaper>([this](const ToggleWallpaper& command) {
        // It may always come back.
        if (!command.show_wallpaper() && !mayChangeComputer("Taking off the wallpaper"))
            return _session.sendWallpaperResult(false);
        _session.notify(&Client::onSessionControllerToggleWallpaper, command.show_wallpaper());
    });
}

void IncomingMessages::addFileBrowserCommands() {
    using namespace filebrowser;
    auto& commands = _fileBrowserCommands;
    commands.on<BrowseFolder>([this](const BrowseFolder& command) {
        _session.sendFolderContent(flatbuffers::GetString(command.path()));
    });
    commands.on<RequestFile>([this](const RequestFile& command) {
        _session.sendRequestedFile(flatbuffers::GetString(command.path()));
    });
    commands.on<RequestPermission>(
        [this](const RequestPermission&) { _session.requestFileBrowserPermission(); });
}

} // namespace solvane::service
