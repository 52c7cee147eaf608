#pragma once

#include <QNetworkAccessManager>

// Gives no server a password or an account, whatever it asks for. Left to itself, Qt answers "Negotiate" and
// "NTLM" as the signed-in user, and 407 with what a proxy has got.
class ServerAccessManager final : public QNetworkAccessManager {
protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& request,
                                 QIODevice* body) override {
        auto modest = request;
        modest.setAttribute(QNetworkRequest::AuthenticationReuseAttribute, QNetworkRequest::Manual);
        return QNetworkAccessManager::createRequest(operation, modest, body);
    }
};
