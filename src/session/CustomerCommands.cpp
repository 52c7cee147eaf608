// What a technician can have done on the customer's computer.

#include "session/EncryptedString.h"
#include "session/IncomingMessages.h"
#include "session/ReceivedText.h"
#include "session/SessionController.h"

namespace solvane::service {

using Event = ISessionController::Event;
using Client = ISessionControllerClient;

void IncomingMessages::addCustomerCommands() {
    using namespace customercommands;
    auto& commands = _customerCommands;

    commands.on<RemoteControlPermissionRequest>(
        noRight, [this](const RemoteControlPermissionRequest& request) {
            const auto* const name = request.technician_name();
            _session.raise(Event::RemoteControlPermissionRequest,
                           name ? beginningOf(name) : _rights.technician());
        });
    // The text replaces what the customer may be about to paste.
    commands.on<SetClipboardText>(Right::Change, [this](const SetClipboardText& command) {
        const auto text = flatbuffers::GetString(command.text());
        _session.notify(&Client::onSessionControllerSetClipboardText, text, command.force_paste());
    });

    commands.on<StartSystemInfoPolling>(noRight, [this](const StartSystemInfoPolling&) {
        _session.post(Event::ReceiveStartSystemInfoPolling);
    });
    commands.on<StopSystemInfoPolling>(noRight, [this](const StopSystemInfoPolling&) {
        _session.post(Event::ReceiveStopSystemInfoPolling);
    });
    // The system itself asks the customer.
    commands.on<ServiceModeRequest>(
        Right::AskCustomer,
        [this](const ServiceModeRequest& request) {
            std::string password = flatbuffers::GetCstring(request.password());
            _session.notify(&Client::onSessionControllerServiceModeRequest,
                            flatbuffers::GetCstring(request.username()), password);
            wipe(password);
        },
        [this](const auto&) { _session.sendServiceStatus(ElevationFailed{true}); });
    commands.on<UnattendedInstallRequest>(noRight, [this](const UnattendedInstallRequest& request) {
        _session.notify(&Client::onSessionControllerUnattendedInstallRequest,
                        flatbuffers::GetCstring(request.download_url()),
                        flatbuffers::GetCstring(request.additional_cmd_args()));
    });
    // Only checks the credentials. InjectVDKV4Credentials signs the user in.
    commands.on<CheckVDKV4StoredCredentials>(noRight, [this](const CheckVDKV4StoredCredentials& command) {
        std::string text = flatbuffers::GetCstring(command.credential());
        const auto key = std::make_shared<EncryptedString>(text);
        wipe(text);
        _session.notify(&Client::onSessionControllerCheckV4Credentials, key);
    });
    commands.on<InjectVDKV4Credentials>(Right::Control, [this](const InjectVDKV4Credentials&) {
        _logger.debug("Inject vdkv4 credentials arrived");
        _session.notify(&Client::onSessionControllerInjectV4Credentials);
    });
    // Without the right, the technician can still give the customer the screen and the wallpaper back.
    const auto setBlank = [this](const SetBlankScreen& command) {
        _session.notify(command.blank() ? &Client::onSessionControllerStartScreenBlanking
                                        : &Client::onSessionControllerStopScreenBlanking);
    };
    commands.on<SetBlankScreen>(Right::Control, setBlank, [this, setBlank](const auto& command) {
        command.blank() ? _session.sendScreenBlankingResult(false) : setBlank(command);
    });
    const auto toggleWallpaper = [this](const ToggleWallpaper& command) {
        _session.notify(&Client::onSessionControllerToggleWallpaper, command.show_wallpaper());
    };
    commands.on<ToggleWallpaper>(
        Right::Change, toggleWallpaper, [this, toggleWallpaper](const auto& command) {
            command.show_wallpaper() ? toggleWallpaper(command) : _session.sendWallpaperResult(false);
        });
}

void IncomingMessages::addFileBrowserCommands() {
    using namespace filebrowser;
    auto& commands = _fileBrowserCommands;
    commands.on<BrowseFolder>(
        Right::ReadFiles,
        [this](const BrowseFolder& command) {
            _session.sendFolderContent(flatbuffers::GetString(command.path()));
        },
        [this](const BrowseFolder& command) {
            _session.refuseFolder(flatbuffers::GetString(command.path()));
        });
    commands.on<RequestFile>(
        Right::ReadFiles,
        [this](const RequestFile& command) {
            _session.sendRequestedFile(flatbuffers::GetString(command.path()));
        },
        [this](const auto&) { _session.declineFiles(); });
    commands.on<RequestPermission>(noRight, [this](const auto&) { _session.requestFileBrowserPermission(); });
}

} // namespace solvane::service
