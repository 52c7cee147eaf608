#pragma once

#include <map>
#include <memory>

#include "Listener.h"
#include "Manners.h"
#include "Monitoring.h"

class Link;

// What all connections have in common. Each of them keeps it alive.
struct Service {
    Service(const net::any_io_executor& executor, const std::filesystem::path& folder)
        : manners(executor), monitoring(folder), listener(executor) {}

    Manners manners;
    Monitoring monitoring;
    Listener listener;

    net::ssl::context tls{net::ssl::context::tls_server};
    // Clients may also come without TLS. Commands always may.
    bool takesPlain = false;

    // The open ones, by their numbers.
    std::map<unsigned, Link*> links;
    unsigned lastLink = 0;
};
