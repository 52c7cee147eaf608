#pragma once

#include <string>

#include <QUrl>

// How every connection reads an address, and what decides about its host.
QUrl toUrl(const std::string& address);
QUrl toWebSocketUrl(const std::string& address);
