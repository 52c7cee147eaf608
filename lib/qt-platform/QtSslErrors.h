#pragma once

#include <vector>

#include <QList>
#include <QSslError>

#include "qt-platform/SslError.h"

class QLoggingCategory;

QSslError::SslError toQSslError(SslError::ErrorCode code);
SslError::ErrorCode fromQSslError(const QSslError& error);

QList<QSslError::SslError> toQSslErrors(const std::vector<SslError::ErrorCode>& codes);
std::vector<SslError::ErrorCode> fromQSslErrors(const QList<QSslError>& errors);

// Returns the certificate errors that the owner wants to ignore: for each code the first error that has it.
// Logs all errors.
QList<QSslError> matchIgnoredSslErrors(const QList<QSslError>& errors,
                                       const QList<QSslError::SslError>& ignored,
                                       const QLoggingCategory& category);
