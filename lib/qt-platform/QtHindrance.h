#pragma once

#include <QList>
#include <QNetworkReply>
#include <QSslError>

#include "network/Hindrance.h"

// Finds the hindrance for an error of Qt and the certificate errors. `told` is what the relay has reported.
// With a proxy, the relay knows more than Qt.
network::Hindrance findHindrance(QAbstractSocket::SocketError error, const QList<QSslError>& sslErrors,
                                 network::Hindrance told);
network::Hindrance findHindrance(QNetworkReply::NetworkError error, const QList<QSslError>& sslErrors,
                                 network::Hindrance told);

// Whether the answer comes from the client's servers and means success. Some networks answer in their place
// with a sign-in page or a redirect to one. The servers never send a page.
bool isSuccess(int status, const QByteArray& contentType, const QByteArray& beginning);
