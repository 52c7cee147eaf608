#include "logger-process/HttpNetworkManager.h"

#include <QLoggingCategory>
#include <QMetaEnum>
#include <QNetworkReply>

namespace loggerprocess {
namespace {

Q_LOGGING_CATEGORY(category, "HttpNetworkManager")

constexpr int silenceLimitMs = 15'000;
constexpr qint64 mostAnswerBytes = 1 << 20;

} // namespace

void HttpNetworkManager::setApiKey(const std::string& apiKey) {
    _authorization = "API-KEY " + QByteArray::fromStdString(apiKey);
}

QNetworkReply* HttpNetworkManager::post(const std::string& url, const std::string& body) {
    const QUrl address(QString::fromStdString(url), QUrl::TolerantMode);
    if (!address.isValid()) qCWarning(category, "Invalid request URL.");
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    request.setRawHeader("Authorization", _authorization);
    // Otherwise Qt would unpack compressed answers of any size.
    request.setRawHeader("Accept-Encoding", "identity");
    request.setTransferTimeout(silenceLimitMs);
    auto* const reply = _manager.post(request, QByteArray::fromStdString(body));
    // Only the status of the answer matters, so a long answer is cut off.
    QObject::connect(reply, &QNetworkReply::readyRead, &_manager, [reply] {
        if (reply->bytesAvailable() > mostAnswerBytes) reply->abort();
    });
    return reply;
}

const char* networkErrorName(int code) {
    const auto* const name = QMetaEnum::fromType<QNetworkReply::NetworkError>().valueToKey(code);
    return name ? name : "UnknownError";
}

} // namespace loggerprocess
