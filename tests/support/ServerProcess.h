#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <string>

// Runs a server program on a free port of 127.0.0.1, with a new folder. The server ends with this object.
class ServerProcess {
public:
    // In both texts, PORT and FOLDER are replaced. The configuration is written to the file "configuration"
    // in the folder.
    explicit ServerProcess(const std::string& command, const std::string& configuration = {});
    ~ServerProcess();
    ServerProcess(const ServerProcess&) = delete;
    ServerProcess& operator=(const ServerProcess&) = delete;

    // The stopped server does not answer, but the system still accepts data for it until the buffers are
    // full.
    void freeze() const;
    void thaw() const;
    // The port stays reserved. It refuses connections until the next start.
    void stop();
    void start();

    std::uint16_t port() const { return _port; }
    const std::filesystem::path& folder() const { return _folder; }

private:
    std::string fill(std::string text) const;
    void waitUntilItAccepts() const;

    const std::string _command;
    const std::filesystem::path _folder;
    // Reserves the port for the server.
    const int _reservation;
    const std::uint16_t _port;
    pid_t _process = -1;
};

// Makes the simulated machine trust the build's certificate authority.
void trustAuthority();

// Starts nginx with the certificate of the servers. The text is the content of a server block.
ServerProcess startNginx(const std::string& server);
// Starts `openssl s_server` with a certificate of the build's authority, or with another one: its path
// without the ending. The server answers "hello" for "/configuration".
ServerProcess startTlsServer(const std::string& certificate);

// Starts a proxy that only accepts the user "anna" with the password "geheim". It knows 127.0.0.1 as
// service.test, since Qt uses no proxy for its own computer. The scheme is "basic", "digest" or "ntlm".
ServerProcess startSquid(const std::string& scheme);
// Replaces the proxy by a program that asks for a readable password, accepts every password and stores it.
void makeThief(ServerProcess& squid);
std::string stolenBy(const ServerProcess& squid);
// Starts a proxy that forwards all requests to another proxy, except those for away.test, which it can't
// find.
ServerProcess startTinyproxy(std::uint16_t nextProxy);
// Starts a proxy that forwards all requests to another proxy.
ServerProcess startOpenProxy(std::uint16_t nextProxy);
