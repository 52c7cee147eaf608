#pragma once

#include <string>

#include <QUrl>

// Parses an address in the way that all connections use.
QUrl toUrl(const std::string& address);
QUrl toWebSocketUrl(const std::string& address);
