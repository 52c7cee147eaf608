// The customer's files: who may look at them, and the way of each that is sent.

#include "session/MessageComposer.h"
#include "session/SessionController.h"

namespace solvane::service {

using namespace messagecomposer;
using Client = ISessionControllerClient;
using SolvaneProtocol::FileBrowserPermissionState;

namespace {

// A yes that the next process goes on with is kept where nobody else can write it.
constexpr char allowedKey[] = "FilesAllowed";

// What is kept with it.
std::string yesTo(const std::string& technician) {
    return "to " + technician;
}

} // namespace

// -- Permission to look around

SessionController::State SessionController::askForFiles() {
    if (!_params.hasCustomer())
        return relay(ComposeFileBrowserPermission(FileBrowserPermissionState::Granted));
    if (_logonScreen.isUserAway()) return declineFiles();
    send(ComposeFileBrowserPermission(FileBrowserPermissionState::Asking));
    // Should the answer get lost with this process, no former one takes its place.
    allowFiles({});
    if (_filesAskedFor) return _machine.state();
    _filesAskedFor = _incoming.technicianName();
    notify(&Client::onSessionControllerFileBrowserPermissionRequest);
    return _machine.state();
}

// Nobody can be asked while the session is on hold or the screen is locked.
SessionController::State SessionController::declineFiles() {
    return relay(ComposeFileBrowserPermission(FileBrowserPermissionState::Declined));
}

// A question that the process before this one has asked stays open without the pause: the technician may have
// answered it himself. He has to ask again.
SessionController::State SessionController::onFilesAnswer(bool declined) {
    const auto technician = std::exchange(_filesAskedFor, {});
    allowFiles(declined ? std::nullopt : technician);
    _isFileAnswerUnsaid = true;
    if (_isAccepted) sayFilesAnswer();
    return _machine.state();
}

void SessionController::readFilesAllowed() {
    const bool areAllowed =
        !_params.hasCustomer() || _safeStore.getValue(allowedKey) == yesTo(_incoming.technicianName());
    _rights.set(Obstacle::FilesNotAllowed, !areAllowed);
}

void SessionController::allowFiles(const std::optional<std::string>& technician) {
    const auto answer = technician ? yesTo(*technician) : "";
    if (_safeStore.getValue(allowedKey) != answer) _safeStore.setValue(allowedKey, answer);
    readFilesAllowed();
}

void SessionController::sayFilesAnswer() {
    if (!std::exchange(_isFileAnswerUnsaid, false)) return;
    send(ComposeFileBrowserPermission(_rights.stands(Obstacle::FilesNotAllowed)
                                          ? FileBrowserPermissionState::Declined
                                          : FileBrowserPermissionState::Granted));
}

// -- What the technician asks for

void SessionController::sendFolderContent(const std::string& path) {
    // On the file manager's thread, where a long list holds nobody up.
    _fileManager.getFolderContent(path, [this, queue = _taskQueue](const common::FMFolderContent& content) {
        queue->push(
            [this, path = content.path, message = ComposeFolderContent(content)](bool&, std::uint32_t) {
                _rights.may(Right::ReadFiles) ? send(message) : refuseFolder(path);
            });
    });
}

void SessionController::refuseFolder(const std::string& path) {
    send(ComposeFolderContent({path, {}, common::FMFolderContent::Result::PermissionDenied}));
}

void SessionController::sendRequestedFile(const std::string& path) {
    // Each has its line there.
    if (_chat.isFull()) return _logger.warning("No more files are sent: the chat is full");
    _fileManager.prepareFileTransfer(path, TransferType::Requested,
                                     [this](const auto& info) { sendTransferGuid(info); });
}

// -- Transfers

SessionController::State SessionController::prepareFile(std::string path) {
    _fileManager.prepareFileTransfer(path, TransferType::Offered,
                                     [this](const auto& info) { sendTransferGuid(info); });
    return _machine.state();
}

SessionController::State SessionController::offerFile(common::FileTransferInfo info) {
    _files.offer(info);
    return _machine.state();
}

SessionController::State SessionController::cancelFile(std::string guid) {
    _files.cancel(guid);
    return _machine.state();
}

SessionController::State SessionController::downloadFile(std::string guid, std::string path,
                                                         bool mayReplace) {
    _files.download(guid, {path, mayReplace});
    return _machine.state();
}

} // namespace solvane::service
