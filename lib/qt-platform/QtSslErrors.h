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

// Of what is wrong with a server's certificate, the errors that the owner has listed: for each code the first
// error that has it. The log tells of all.
QList<QSslError> matchIgnoredSslErrors(const QList<QSslError>& errors,
                                       const QList<QSslError::SslError>& ignored,
                                       const QLoggingCategory& category);
