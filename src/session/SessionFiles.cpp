// SessionController: the permission to see the customer's files, and their transfers.

#include <future>
#include <memory>

#include "session/MessageComposer.h"
#include "session/SessionController.h"

namespace solvane::service {

using namespace messagecomposer;
using Client = ISessionControllerClient;
using SolvaneProtocol::FileBrowserPermissionState;

// -- Permission to look around

void SessionController::requestFileBrowserPermission() {
    send(ComposeFileBrowserPermission(FileBrowserPermissionState::Asking));
    post(Event::FileBrowserPermissionRequest);
}

SessionController::State SessionController::askForFiles() {
    if (!_params.hasCustomer())
        return relay(ComposeFileBrowserPermission(_rights.may(Right::ReadFiles)
                                                      ? FileBrowserPermissionState::Granted
                                                      : FileBrowserPermissionState::Declined));
    if (_logonScreen.isUserAway()) return declineFiles();
    const bool isAsked = std::exchange(_filesAskedFor, _rights.technician()) == _rights.technician();
    if (!isAsked) notify(&Client::onSessionControllerFileBrowserPermissionRequest);
    // Each new request closes the files until its answer.
    _rights.set(Obstacle::FilesNotAllowed, true);
    return _machine.state();
}

SessionController::State SessionController::declineFiles() {
    return relay(ComposeFileBrowserPermission(FileBrowserPermissionState::Declined));
}

SessionController::State SessionController::onFilesAnswer(bool isAllowed) {
    const auto technician = std::exchange(_filesAskedFor, std::nullopt);
    _rights.set(Obstacle::FilesNotAllowed, !isAllowed || technician != _rights.technician());
    _isFileAnswerUnsaid = true;
    if (_isAccepted) sayFilesAnswer();
    return _machine.state();
}

void SessionController::sayFilesAnswer() {
    if (!std::exchange(_isFileAnswerUnsaid, false)) return;
    send(ComposeFileBrowserPermission(_rights.stands(Obstacle::FilesNotAllowed)
                                          ? FileBrowserPermissionState::Declined
                                          : FileBrowserPermissionState::Granted));
}

// -- What the technician asks for

void SessionController::sendFolderContent(const std::string& path) {
    // Called on a thread of the file manager, so that a long list does not block the main thread.
    _fileManager.getFolderContent(path, [this, queue = _taskQueue](const common::FMFolderContent& content) {
        // Destroyed with the message, which wakes the thread.
        const auto way = std::make_shared<std::promise<void>>();
        queue->push([this, path = content.path, message = ComposeFolderContent(content), way] {
            _rights.may(Right::ReadFiles) ? send(message, [way](bool) {}) : refuseFolder(path);
        });
        return way->get_future();
    });
}

void SessionController::refuseFolder(const std::string& path) {
    send(ComposeFolderContent({path, {}, common::FMFolderContent::Result::PermissionDenied}));
}

void SessionController::sendRequestedFile(const std::string& path) {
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

SessionController::State SessionController::downloadFile(std::string guid, IFileManager::Place place) {
    _files.download(guid, place);
    return _machine.state();
}

} // namespace solvane::service
