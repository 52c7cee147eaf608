#pragma once

#include <deque>
#include <map>
#include <memory>

#include "Behaviour.h"
#include "CustomerMachine.h"
#include "Devices.h"
#include "Listener.h"
#include "Monitoring.h"
#include "Output.h"
#include "Packages.h"
#include "Page.h"
#include "Sessions.h"

class Link;

// The data that all connections share. Each connection keeps it alive.
struct Service {
    Service(const net::any_io_executor& executor, const std::filesystem::path& folder);

    // Prints what has arrived, and tells the page.
    void report(const Arrival& arrival);
    // Tells the page how the servers behave, and which links are open. Call this after each change.
    void tellState();

    Behaviour behaviour;
    Monitoring monitoring;
    Listener listener;
    Page page;
    Sessions sessions;
    Devices devices;
    Packages packages;
    CustomerMachine machine;

    net::ssl::context tls{net::ssl::context::tls_server};
    // Whether clients may connect without TLS. Commands always may.
    bool takesPlain = false;

    // The open links by their numbers.
    std::map<unsigned, Link*> links;
    unsigned lastLink = 0;

private:
    Json state() const;

    // The latest events, for a page that opens later.
    std::deque<Json> _arrivals;
};
