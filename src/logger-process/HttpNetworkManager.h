#pragma once

#include <string>

#include "qt-platform/ServerAccessManager.h"

namespace loggerprocess {

// Sends events to the monitoring server.
class HttpNetworkManager {
public:
    void setApiKey(const std::string& apiKey);

    // The body is JSON. The reply always finishes, also when the server does not answer. The caller then
    // deletes it with deleteLater.
    QNetworkReply* post(const std::string& url, const std::string& body);

private:
    QByteArray _authorization;
    ServerAccessManager _manager;
};

// The name of a reply's error code.
const char* networkErrorName(int code);

} // namespace loggerprocess
