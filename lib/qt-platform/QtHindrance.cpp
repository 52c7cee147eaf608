#include "qt-platform/QtHindrance.h"

#include <algorithm>

using network::Hindrance;

namespace {

Hindrance judgeHandshake(const QList<QSslError>& errors) {
    // The other side does not speak TLS.
    if (errors.isEmpty()) return Hindrance::SignInPage;
    const bool isOnlyTime = std::all_of(errors.begin(), errors.end(), [](const QSslError& error) {
        return error.error() == QSslError::CertificateNotYetValid ||
               error.error() == QSslError::CertificateExpired;
    });
    return isOnlyTime ? Hindrance::Clock : Hindrance::Certificate;
}

} // namespace

Hindrance findHindrance(QAbstractSocket::SocketError error, const QList<QSslError>& sslErrors,
                        Hindrance told) {
    if (error == QAbstractSocket::SslHandshakeFailedError) return judgeHandshake(sslErrors);
    return told == Hindrance::None ? Hindrance::Servers : told;
}

Hindrance findHindrance(QNetworkReply::NetworkError error, const QList<QSslError>& sslErrors,
                        Hindrance told) {
    switch (error) {
        case QNetworkReply::HostNotFoundError:
        case QNetworkReply::TemporaryNetworkFailureError:
        case QNetworkReply::NetworkSessionFailedError:
            return Hindrance::Network;
        case QNetworkReply::SslHandshakeFailedError:
            return judgeHandshake(sslErrors);
        default:
            return told == Hindrance::None ? Hindrance::Servers : told;
    }
}

bool isSuccess(int status, const QByteArray& contentType, const QByteArray& beginning) {
    // Some servers send every answer with the type of a page, so the content decides. fromUtf8 drops a byte
    // order mark.
    const bool isPage = contentType.toLower().startsWith("text/html") &&
                        QString::fromUtf8(beginning).trimmed().startsWith('<');
    return status / 100 == 2 && !isPage;
}
