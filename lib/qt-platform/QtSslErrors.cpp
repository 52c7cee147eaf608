#include "qt-platform/QtSslErrors.h"

#include <algorithm>

#include <QLoggingCategory>

namespace {

constexpr auto lastCode = static_cast<int>(SslError::ErrorCode::OcspStatusUnknown);

constexpr bool isKnown(int code) {
    return code >= 0 && code <= lastCode;
}

} // namespace

QSslError::SslError toQSslError(SslError::ErrorCode code) {
    const auto number = static_cast<int>(code);
    return isKnown(number) ? static_cast<QSslError::SslError>(number) : QSslError::UnspecifiedError;
}

SslError::ErrorCode fromQSslError(const QSslError& error) {
    const int number = error.error();
    return isKnown(number) ? static_cast<SslError::ErrorCode>(number) : SslError::ErrorCode::Unspecified;
}

QList<QSslError::SslError> toQSslErrors(const std::vector<SslError::ErrorCode>& codes) {
    QList<QSslError::SslError> errors;
    for (const auto code : codes) errors << toQSslError(code);
    return errors;
}

std::vector<SslError::ErrorCode> fromQSslErrors(const QList<QSslError>& errors) {
    std::vector<SslError::ErrorCode> codes;
    for (const auto& error : errors) codes.push_back(fromQSslError(error));
    return codes;
}

QList<QSslError> matchIgnoredSslErrors(const QList<QSslError>& errors,
                                       const QList<QSslError::SslError>& ignored,
                                       const QLoggingCategory& category) {
    qCCritical(category) << "SSL errors:" << errors;
    QList<QSslError> matched;
    for (const auto code : ignored) {
        const auto error = std::find_if(errors.begin(), errors.end(),
                                        [code](const auto& each) { return each.error() == code; });
        if (error != errors.end()) matched << *error;
    }
    qCDebug(category) << "matched errors:" << matched;
    if (matched.size() < errors.size()) qCWarning(category, "one or more errors won't be ignored");
    if (!matched.isEmpty()) qCWarning(category) << "ignoring SSL errors:" << matched;
    return matched;
}
