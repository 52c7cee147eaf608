#pragma once

#include <string>
#include <vector>

#include "support/ServerProcess.h"

// Runs the program that plays the servers, with a certificate of the build's authority. `build/tools/service
// --help` lists its commands.
class StandIn {
public:
    enum class Security { Tls, None };

    explicit StandIn(Security security = Security::Tls);
    ~StandIn();
    StandIn(const StandIn&) = delete;
    StandIn& operator=(const StandIn&) = delete;

    // "https://127.0.0.1:PORT", or with http. WebSockets use the same port, with any path.
    std::string url() const;
    // The address of the technician's page.
    std::string pageUrl() const;

    // Runs a command and returns the answer: tell("answer 503"), tell("silent"), tell("back"). This also
    // works while the servers refuse connections. Throws when the command fails.
    std::string tell(const std::string& command) const;

    // Downloads a path of the servers to a file.
    void download(const std::string& path, const std::filesystem::path& file) const;

    // The open WebSockets, each with its number and path.
    std::vector<std::string> links() const;

    // The received log batches, and the events in them, without line breaks.
    std::vector<std::string> batches() const;
    std::vector<std::string> events() const;
    // The received crash reports: MIME documents with header and all parts.
    std::vector<std::string> crashReports() const;

    // The events of a support session as JSON.
    std::vector<std::string> sessionEvents(int session = 1) const;

    // The output, with a line for each received message.
    std::string output() const;

private:
    const Security _security;
    const ServerProcess _server;
    const int _control;
};
