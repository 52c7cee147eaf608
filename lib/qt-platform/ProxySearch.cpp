#include "qt-platform/ProxySearch.h"

#include <QLoggingCategory>
#include <QStringList>
#include <QUrl>

#include "common/RegKey.h"
#include "common/ScopedHandle.h"
#include "system/ProxyAddress.h"
#include "windows.h"
#include "winreg.h"
#include "wtsapi32.h"

namespace {

Q_LOGGING_CATEGORY(category, "ProxyAuthenticator")

// Any address that is not of the local network.
constexpr auto outsideUrl = "https://www.example.com/";
constexpr auto settingsKey = "Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings";

std::uint16_t toPort(const QString& text) {
    return text.toUShort();
}

ProxyHost fromUserSettings() {
    const auto address = common::util::getProxyAddress();
    return {QString::fromStdString(address.host), toPort(QString::fromStdString(address.port))};
}

// "host:port", or an empty text.
QString readProxyServer() {
    common::util::RegKey user, key;
    if (const auto error = RegOpenCurrentUser(KEY_READ, user.receive()); error != ERROR_SUCCESS) {
        qCCritical(category, "Failed to call RegOpenCurrentUser(), Error is %u", error);
        return {};
    }
    if (RegOpenKeyExA(user.get(), settingsKey, 0, KEY_QUERY_VALUE, key.receive()) != ERROR_SUCCESS) {
        qCCritical(category, "Cannot open registry key on path");
        return {};
    }
    DWORD isEnabled = 0, size = sizeof(isEnabled);
    const auto flag = reinterpret_cast<BYTE*>(&isEnabled);
    if (RegQueryValueExW(key.get(), L"ProxyEnable", nullptr, nullptr, flag, &size) != ERROR_SUCCESS ||
        !isEnabled) {
        qCDebug(category, "Proxy is not enabled");
        return {};
    }
    char server[1024] = {};
    size = sizeof(server) - 1;
    if (RegQueryValueExA(key.get(), "ProxyServer", nullptr, nullptr, reinterpret_cast<BYTE*>(server),
                         &size) != ERROR_SUCCESS) {
        qCCritical(category, "Cannot get ProxyServer registry key on path");
        return {};
    }
    return QString::fromStdString(common::util::chooseProxy(server));
}

// A service has no proxy settings of its own. It looks at those of the user at the console, as that user.
ProxyHost fromConsoleUser() {
    common::ScopedHandle token, copy;
    if (!WTSQueryUserToken(WTSGetActiveConsoleSessionId(), token.receive())) {
        qCDebug(category, "Process is running with user privileges already.");
        return {};
    }
    if (!DuplicateTokenEx(token.get(), TOKEN_ALL_ACCESS, nullptr, SecurityImpersonation, TokenPrimary,
                          copy.receive())) {
        qCCritical(category, "Failed to call DuplicateTokenEx");
        return {};
    }
    qCDebug(category, "Before ImpersonateLoggedOnUser()");
    if (!ImpersonateLoggedOnUser(copy.get())) {
        qCCritical(category, "Failed to ImpersonateLoggedOnUser");
        return {};
    }
    const auto server = readProxyServer();
    RevertToSelf();
    const auto parts = server.split(':');
    return {parts.first(), toPort(parts.last())};
}

} // namespace

QNetworkProxy findProxy(const QNetworkProxyQuery& query) {
    const auto proxies = QNetworkProxyFactory::systemProxyForQuery(query);
    if (proxies.size() > 1)
        qCWarning(category, "Diagnostic Proxy Trace: More than 1 proxy server is available");
    for (const auto& proxy : proxies) {
        if (proxy.type() != QNetworkProxy::NoProxy) return proxy;
    }
    // What Qt does not see.
    for (const auto find : {fromUserSettings, fromConsoleUser}) {
        if (const auto host = find()) return {QNetworkProxy::HttpProxy, host.name, host.port};
    }
    return QNetworkProxy::NoProxy;
}

ProxyHost findProxy() {
    const auto proxy = findProxy(QNetworkProxyQuery(QUrl(outsideUrl)));
    if (proxy.type() == QNetworkProxy::NoProxy) return {};
    return {proxy.hostName(), proxy.port()};
}
