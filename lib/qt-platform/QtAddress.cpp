#include "qt-platform/QtAddress.h"

#include <QString>

QUrl toUrl(const std::string& address) {
    return QUrl(QString::fromStdString(address), QUrl::TolerantMode);
}

QUrl toWebSocketUrl(const std::string& address) {
    return QUrl(QString::fromStdString(address).replace("https://", "wss://", Qt::CaseInsensitive),
                QUrl::TolerantMode);
}
