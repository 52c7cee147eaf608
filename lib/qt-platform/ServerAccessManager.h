#pragma once

#include <QNetworkAccessManager>

// Never sends a login to a server. Qt alone would answer "Negotiate" and "NTLM" with the signed-in user's
// account, and a server's 407 with a proxy's login.
class ServerAccessManager final : public QNetworkAccessManager {
protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& request,
                                 QIODevice* body) override {
        auto modest = request;
        modest.setAttribute(QNetworkRequest::AuthenticationReuseAttribute, QNetworkRequest::Manual);
        return QNetworkAccessManager::createRequest(operation, modest, body);
    }
};
