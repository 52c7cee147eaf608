#pragma once

#include <functional>
#include <string>

#include "widgets/chat/IMessageContainer.h"

// The chat's window as the rest of the process sees it.
class IChatWindow {
public:
    virtual ~IChatWindow() = default;

    virtual IMessageContainer* getMessageContainer() = 0;
    virtual void showAndRaise() = 0;
    // Whether the main process has its link to the servers.
    virtual void setConnected(bool isConnected) = 0;

    virtual void setSendMessageHandler(std::function<void(const std::string& text)> handler) = 0;
    // Takes what the customer had begun to write in earlier windows. The handler gets what they write now.
    virtual void keepDraft(const std::string& draft,
                           std::function<void(const std::string& draft)> onChange) = 0;
    virtual void setSendFileHandler(std::function<void(const std::string& path)> handler) = 0;
};
