#pragma once

#include <functional>
#include <string>

#include "widgets/chat/IMessageContainer.h"

// The chat as the rest of the process sees it. Whatever the customer does comes back through the handlers.
class IChatWindow {
public:
    virtual ~IChatWindow() = default;

    virtual IMessageContainer* getMessageContainer() = 0;
    virtual void showAndRaise() = 0;
    // The link to the service's servers is cut, or is back.
    virtual void reconnecting() = 0;
    virtual void connected() = 0;

    virtual void setSendMessageHandler(std::function<void(const std::string& text)> handler) = 0;
    // What the customer had begun to write in the windows before these, and a handler for what they write.
    virtual void keepDraft(const std::string& draft,
                           std::function<void(const std::string& draft)> onChange) = 0;
    virtual void setSendFileHandler(std::function<void(const std::string& path)> handler) = 0;
};
