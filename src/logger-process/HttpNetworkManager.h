#pragma once

#include <chrono>
#include <string>
#include <tuple>

#include <QNetworkAccessManager>

#include "qt-platform/IHttpQuery.h"
#include "system/CredentialStorage.h"

namespace loggerprocess {

// Talks to the monitoring server, through a proxy that may ask for the stored credentials.
class HttpNetworkManager {
public:
    HttpNetworkManager();

    void setApiKey(const std::string& apiKey);

    // The body is JSON. The reply ends in any case, also when the server stays silent; the caller then
    // deletes it later.
    QNetworkReply* executeRequest(const std::string& url, const std::string& body,
                                  IHttpQuery::Operation operation);

private:
    void onProxyAuthenticationRequired(const QNetworkProxy& proxy, QAuthenticator& authenticator);

    QByteArray _authorization;
    QNetworkAccessManager _manager;
    common::credentialstorage::CredentialStorage _credentials;
    // The proxy, user and password of the last answer, and when the same may be given once more.
    std::tuple<QString, std::wstring, std::wstring> _answer;
    std::chrono::steady_clock::time_point _nextAnswer;
};

// The name of a reply's error code.
const char* networkErrorName(int code);

} // namespace loggerprocess
