#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <string>

// A server that comes with the computer, run by a test as an ordinary process: on a free port of 127.0.0.1,
// with a folder of its own, until this object goes.
class ServerProcess {
public:
    // In both texts PORT and FOLDER stand for what the server gets. The configuration becomes the file
    // "configuration" in its folder.
    explicit ServerProcess(const std::string& command, const std::string& configuration = {});
    ~ServerProcess();
    ServerProcess(const ServerProcess&) = delete;
    ServerProcess& operator=(const ServerProcess&) = delete;

    // It says nothing from now on, and takes what fits into the buffers on the way.
    void freeze() const;
    void thaw() const;
    // Its port stays its own, and refuses everybody until it is started again.
    void stop();
    void start();

    std::uint16_t port() const { return _port; }
    const std::filesystem::path& folder() const { return _folder; }

private:
    std::string fill(std::string text) const;
    void waitUntilItAccepts() const;

    const std::string _command;
    const std::filesystem::path _folder;
    // Keeps the port from everybody but the server.
    const int _reservation;
    const std::uint16_t _port;
    pid_t _process = -1;
};

// Has this machine trust the build's certificate authority.
void trustAuthority();

// nginx with the service's certificate; the text says what it does, as inside of a server block.
ServerProcess startNginx(const std::string& server);
// `openssl s_server` with a certificate of the build's authority, or one at another place: the path without
// its ending. It says "hello" to who asks for "/configuration".
ServerProcess startTlsServer(const std::string& certificate);

// Proxies that let nobody through but "anna" with the password "geheim". They know 127.0.0.1 as service.test:
// Qt asks no proxy for what is on the same computer. The scheme is "basic", "digest" or "ntlm".
ServerProcess startSquid(const std::string& scheme);
// Somebody in the place of such a proxy takes any password, asks for it in the form that can be read, and
// notes it.
void makeThief(ServerProcess& squid);
std::string stolenBy(const ServerProcess& squid);
// This one hands everything to another proxy but what is for away.test, which it can't find.
ServerProcess startTinyproxy(std::uint16_t nextProxy);
// And this one does the same for everybody.
ServerProcess startOpenProxy(std::uint16_t nextProxy);
