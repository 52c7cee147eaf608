#pragma once

#include <map>
#include <memory>
#include <string>

#include "Json.h"
#include "StoredFile.h"
#include "session/protocol/backend_generated.h"

// The files that the customer and the technician send each other. One side offers a file and uploads it here,
// and the other side downloads it.
class SharedFiles {
public:
    using Event = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEvent;
    using Payload = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEventPayload;

    struct File {
        std::string name;
        bool isTechnicians = false;
        bool isUploaded = false;
        bool isFetched = false;
        bool isCancelled = false;
        bool isFinished = false;
        // The whole file. It is lost when this program ends.
        std::shared_ptr<StoredFile> bytes = {};
    };

    // Returns null when there is no such file.
    File* find(const std::string& guid);
    void learn(const Payload& event);
    // Whether a client's message changes anything. Clients repeat some messages.
    bool isNews(const Payload& event) const;

private:
    std::map<std::string, File> _files;
};

std::string guidOf(const SharedFiles::Payload& event);
