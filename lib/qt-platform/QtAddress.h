#pragma once

#include <string>

#include <QUrl>

// How every connection reads an address.
QUrl toUrl(const std::string& address);
QUrl toWebSocketUrl(const std::string& address);
