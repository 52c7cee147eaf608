#include "logger-process/HttpNetworkManager.h"

#include <QAuthenticator>
#include <QLoggingCategory>
#include <QMetaEnum>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <boost/assert.hpp>

namespace loggerprocess {
namespace {

Q_LOGGING_CATEGORY(category, "HttpNetworkManager")

constexpr auto credentialsKey = L"com.Ostrel.Solvane.ProxyCredentials";
constexpr int silenceLimitMs = 15'000;
constexpr qint64 mostAnswerBytes = 1 << 20;
// Who is asked again has given a wrong password. A few of those lock their user out.
constexpr auto pauseAfterRefusal = std::chrono::hours(1);

QByteArray verbOf(IHttpQuery::Operation operation) {
    constexpr const char* verbs[] = {"GET", "POST", "PUT", "PATCH", "DELETE"};
    const auto index = static_cast<std::size_t>(operation);
    BOOST_ASSERT_MSG(index < std::size(verbs), "Not supported Network Operation Type");
    return index < std::size(verbs) ? verbs[index] : "GET";
}

} // namespace

HttpNetworkManager::HttpNetworkManager() {
    QObject::connect(&_manager, &QNetworkAccessManager::proxyAuthenticationRequired, &_manager,
                     [this](const QNetworkProxy& proxy, QAuthenticator* authenticator) {
                         onProxyAuthenticationRequired(proxy, *authenticator);
                     });
}

void HttpNetworkManager::setApiKey(const std::string& apiKey) {
    _authorization = "API-KEY " + QByteArray::fromStdString(apiKey);
}

QNetworkReply* HttpNetworkManager::executeRequest(const std::string& url, const std::string& body,
                                                  IHttpQuery::Operation operation) {
    const QUrl address(QString::fromStdString(url), QUrl::TolerantMode);
    if (!address.isValid()) qCWarning(category, "Invalid request URL.");
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    request.setRawHeader("Authorization", _authorization);
    request.setTransferTimeout(silenceLimitMs);
    auto* const reply =
        _manager.sendCustomRequest(request, verbOf(operation), QByteArray::fromStdString(body));
    // The status says it all.
    QObject::connect(reply, &QNetworkReply::readyRead, &_manager, [reply] {
        if (reply->bytesAvailable() > mostAnswerBytes) reply->abort();
    });
    // Or Qt would begin the next request with what has just been refused.
    QObject::connect(reply, &QNetworkReply::finished, &_manager, [this, reply] {
        if (reply->error() == QNetworkReply::ProxyAuthenticationRequiredError) _manager.clearAccessCache();
    });
    return reply;
}

void HttpNetworkManager::onProxyAuthenticationRequired(const QNetworkProxy& proxy,
                                                       QAuthenticator& authenticator) {
    qCInfo(category).noquote().nospace()
        << "Proxy authentication required for: " << proxy.hostName() << ":" << proxy.port();
    std::wstring user, password;
    _credentials.load(credentialsKey, user, password);
    const auto now = std::chrono::steady_clock::now();
    const std::tuple answer(proxy.hostName() + ':' + QString::number(proxy.port()), user, password);
    if (answer == _answer && now < _nextAnswer) return;
    _answer = answer;
    _nextAnswer = now + pauseAfterRefusal;
    authenticator.setUser(QString::fromStdWString(user));
    authenticator.setPassword(QString::fromStdWString(password));
}

const char* networkErrorName(int code) {
    const auto* const name = QMetaEnum::fromType<QNetworkReply::NetworkError>().valueToKey(code);
    return name ? name : "UnknownError";
}

} // namespace loggerprocess
