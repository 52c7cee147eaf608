#pragma once

#include <string>

#include "qt-platform/IHttpQuery.h"
#include "qt-platform/ServerAccessManager.h"

namespace loggerprocess {

// Sends requests to the monitoring server.
class HttpNetworkManager {
public:
    void setApiKey(const std::string& apiKey);

    // The body is JSON. The reply always finishes, also when the server does not answer. The caller then
    // deletes it with deleteLater.
    QNetworkReply* executeRequest(const std::string& url, const std::string& body,
                                  IHttpQuery::Operation operation);

private:
    QByteArray _authorization;
    ServerAccessManager _manager;
};

// The name of a reply's error code.
const char* networkErrorName(int code);

} // namespace loggerprocess
