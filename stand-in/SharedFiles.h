#pragma once

#include <map>
#include <memory>
#include <string>

#include "Json.h"
#include "StoredFile.h"
#include "session/protocol/backend_generated.h"

// The files that the two sides of a session send each other, as its events tell. Either side offers one and
// puts its bytes here, and the other one fetches them.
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
        // Whole; gone with the service.
        std::shared_ptr<StoredFile> bytes = {};
    };

    // Null when there is none.
    File* find(const std::string& guid);
    void learn(const Payload& event);
    // Whether what a client says changes anything; it says some things more than once.
    bool isNews(const Payload& event) const;

private:
    std::map<std::string, File> _files;
};

std::string guidOf(const SharedFiles::Payload& event);
