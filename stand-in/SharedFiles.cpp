#include "SharedFiles.h"

std::string guidOf(const SharedFiles::Payload& event) {
    const auto read = [](const auto* table) {
        return table ? flatbuffers::GetString(table->guid()) : std::string();
    };
    switch (event.event_type()) {
        case SharedFiles::Event::FileOffered:
            return read(event.event_as_FileOffered());
        case SharedFiles::Event::FileUploaded:
            return read(event.event_as_FileUploaded());
        case SharedFiles::Event::FileDownloadStarted:
            return read(event.event_as_FileDownloadStarted());
        case SharedFiles::Event::FileTransferCancelled:
            return read(event.event_as_FileTransferCancelled());
        case SharedFiles::Event::FileTransferFinished:
            return read(event.event_as_FileTransferFinished());
        default:
            return {};
    }
}

SharedFiles::File* SharedFiles::find(const std::string& guid) {
    const auto found = _files.find(guid);
    return found == _files.end() ? nullptr : &found->second;
}

void SharedFiles::learn(const Payload& event) {
    const auto guid = guidOf(event);
    if (const auto* const offered = event.event_as_FileOffered()) {
        using Party = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferParty;
        auto& file = _files[guid];
        file.name = flatbuffers::GetString(offered->name());
        file.isTechnicians = offered->party() == Party::Technician;
    }
    auto* const file = find(guid);
    if (!file) return;
    file->isUploaded |= event.event_type() == Event::FileUploaded;
    file->isFetched |= event.event_type() == Event::FileDownloadStarted;
    file->isFinished |= event.event_type() == Event::FileTransferFinished;
    file->isCancelled |= event.event_type() == Event::FileTransferCancelled;
    if (file->isCancelled) file->bytes = nullptr;
}

bool SharedFiles::isNews(const Payload& event) const {
    const auto found = _files.find(guidOf(event));
    const bool isKnown = found != _files.end();
    if (event.event_type() == Event::FileOffered) return !isKnown && !guidOf(event).empty();
    if (!isKnown || found->second.isCancelled) return false;
    const auto& file = found->second;
    switch (event.event_type()) {
        case Event::FileUploaded:
            return !file.isTechnicians && !file.isUploaded && file.bytes;
        case Event::FileDownloadStarted:
            return file.isTechnicians && !file.isFinished && !file.isFetched;
        case Event::FileTransferCancelled:
            // The customer's client decides when the technician's file has arrived. All bytes may be sent
            // earlier.
            return file.isTechnicians || !file.isFinished;
        default:
            return false;
    }
}
