#pragma once

#include <string>
#include <vector>

#include "support/ServerProcess.h"

// The service's stand-in for as long as the object lives, with a certificate of the build's authority. The
// program has a help that says all it can do: build/tools/service --help.
class StandIn {
public:
    enum class Security { Tls, None };

    explicit StandIn(Security security = Security::Tls);
    ~StandIn();
    StandIn(const StandIn&) = delete;
    StandIn& operator=(const StandIn&) = delete;

    // "https://127.0.0.1:PORT", or http. Links go to the same port, under any path.
    std::string url() const;
    // The technician's page, for a Browser.
    std::string pageUrl() const;

    // Gives it a command, also while it is silent or refuses connections, and returns its answer:
    // tell("answer 503"), tell("silent"), tell("back"). Throws when the command isn't taken.
    std::string tell(const std::string& command) const;

    // Writes what is there under a path of its address to a file.
    void download(const std::string& path, const std::filesystem::path& file) const;

    // The open links, a line each: number and path.
    std::vector<std::string> links() const;

    // The log batches that have arrived, and the events in them, as they were sent but for line breaks.
    std::vector<std::string> batches() const;
    std::vector<std::string> events() const;
    // The crash reports that have arrived: MIME documents, header and all parts.
    std::vector<std::string> crashReports() const;

    // What has happened in its support sessions, a line of JSON each.
    std::vector<std::string> sessionEvents(int session = 1) const;

    // What it has printed: a line for everything that arrived.
    std::string output() const;

private:
    const Security _security;
    const ServerProcess _server;
    const int _control;
};
