#include "qt-platform/Address.h"

#include <QString>

#include "common/AllowedHosts.h"
#include "qt-platform/QtAddress.h"

QUrl toUrl(const std::string& address) {
    return QUrl(QString::fromStdString(address), QUrl::TolerantMode);
}

QUrl toWebSocketUrl(const std::string& address) {
    return QUrl(QString::fromStdString(address).replace("https://", "wss://", Qt::CaseInsensitive),
                QUrl::TolerantMode);
}

bool isAllowedAddress(const std::string& address) {
    const auto url = toUrl(address);
    const auto host = url.host(QUrl::FullyEncoded).toStdString();
    // Written in the address as it is opened, so that no other reader finds another host in it.
    const auto start = address.find("://");
    return url.userInfo().isEmpty() && common::isAllowedHost(host) && start != std::string::npos &&
           address.compare(start + 3, host.size(), host) == 0;
}
