#pragma once

#include <QList>
#include <QNetworkReply>
#include <QSslError>

#include "network/Hindrance.h"

// What an error of Qt's says of the way to the servers, together with those of the certificate. `told` is the
// word of the relay: on the way through a proxy, it knows better.
network::Hindrance findHindrance(QAbstractSocket::SocketError error, const QList<QSslError>& sslErrors,
                                 network::Hindrance told);
network::Hindrance findHindrance(QNetworkReply::NetworkError error, const QList<QSslError>& sslErrors,
                                 network::Hindrance told);

// Whether the service has done what it was asked for. Networks that want their users to sign in first answer
// in its place, with a page or the way to one, and it never sends a page itself.
bool isSuccess(const QNetworkReply& reply, const QByteArray& beginning);
