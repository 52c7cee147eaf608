#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "common/FileTransferInfo.h"
#include "common/SystemMessage.h"

// The lines of the chat. Calls that change it take effect a moment later, in their order: see IncomingWork.h.
// Times are in milliseconds since 1970.
class IMessageContainer {
public:
    virtual ~IMessageContainer() = default;

    virtual void addMessage(const std::string& sender, const std::string& message, bool ownMessage,
                            std::int64_t time, bool history) = 0;
    virtual void addSystemMessage(const common::SystemMessageType& type, const common::SystemMessage& message,
                                  std::int64_t time, const std::vector<std::string>& args) = 0;
    // All lines of the customer's that are still on their way to the servers.
    virtual void showUnsentLines(const std::vector<std::string>& lines) = 0;
    virtual void addFile(const common::FileTransferInfo& info, bool history) = 0;
    virtual void updateFile(const common::FileTransferInfo& info) = 0;

    virtual void setFileCancelHandler(std::function<void(const std::string& guid)> handler) = 0;
    virtual void setFileDownloadHandler(
        std::function<void(const std::string& guid, const std::string& path, std::int64_t replacedTime)>
            handler) = 0;
    virtual void hideNotificationIcon() = 0;
};
