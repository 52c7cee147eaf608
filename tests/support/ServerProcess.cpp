#include "support/ServerProcess.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "support/Built.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

extern char** environ;

namespace {

fs::path makeFolder() {
    auto pattern = (fs::temp_directory_path() / "server-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder for the server");
    // Some servers give up their rights after the start, and still need the folder.
    fs::permissions(pattern, fs::perms::all);
    return pattern;
}

sockaddr_in localAddress(std::uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

// Reserves a free port. Only a server with SO_REUSEADDR can listen on it, and the system gives it to no other
// program.
int reservePort() {
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
    const auto address = localAddress(0);
    if (bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0)
        throw std::runtime_error("no free port");
    return socket;
}

std::uint16_t portOf(int socket) {
    sockaddr_in address{};
    socklen_t size = sizeof(address);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}

} // namespace

ServerProcess::ServerProcess(const std::string& command, const std::string& configuration)
    : _command(command), _folder(makeFolder()), _reservation(reservePort()), _port(portOf(_reservation)) {
    std::ofstream(_folder / "configuration") << fill(configuration);
    start();
}

void ServerProcess::start() {
    const auto line = "exec " + fill(_command) + " > " + (_folder / "output").string() + " 2>&1";
    const char* const arguments[] = {"/bin/sh", "-c", line.c_str(), nullptr};
    if (posix_spawn(&_process, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) != 0)
        throw std::runtime_error("could not start: " + line);
    waitUntilItAccepts();
}

void ServerProcess::stop() {
    if (_process <= 0) return;
    kill(_process, SIGTERM);
    kill(_process, SIGCONT);
    for (int i = 0; i < 500 && waitpid(_process, nullptr, WNOHANG) == 0; ++i) {
        if (i == 400) kill(_process, SIGKILL);
        std::this_thread::sleep_for(10ms);
    }
    _process = -1;
}

ServerProcess::~ServerProcess() {
    stop();
    close(_reservation);
    std::error_code ignored;
    fs::remove_all(_folder, ignored);
}

void ServerProcess::freeze() const {
    kill(_process, SIGSTOP);
}

void ServerProcess::thaw() const {
    kill(_process, SIGCONT);
}

std::string ServerProcess::fill(std::string text) const {
    const std::pair<std::string, std::string> places[] = {{"PORT", std::to_string(_port)},
                                                          {"FOLDER", _folder.string()}};
    for (const auto& [name, value] : places) {
        for (std::size_t at = 0; (at = text.find(name, at)) != std::string::npos; at += value.size())
            text.replace(at, name.size(), value);
    }
    return text;
}

void ServerProcess::waitUntilItAccepts() const {
    const auto address = localAddress(_port);
    for (int i = 0; i < 3000 && waitpid(_process, nullptr, WNOHANG) == 0; ++i) {
        const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        const int result = connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof(address));
        close(socket);
        if (result == 0) return;
        std::this_thread::sleep_for(10ms);
    }
    std::stringstream output;
    output << std::ifstream(_folder / "output").rdbuf();
    throw std::runtime_error("the server does not answer: " + output.str());
}

void trustAuthority() {
    const auto command = built("tools/machine") + " trust " + built("authority/authority.crt");
    if (std::system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
}

ServerProcess startNginx(const std::string& server) {
    return ServerProcess("/usr/sbin/nginx -p FOLDER -c FOLDER/configuration", R"(
        daemon off;
        master_process off;
        pid FOLDER/pid;
        error_log FOLDER/errors;
        events {}
        http {
            access_log off;
            client_body_temp_path FOLDER/bodies;
            proxy_temp_path FOLDER/proxied;
            fastcgi_temp_path FOLDER/fastcgi;
            uwsgi_temp_path FOLDER/uwsgi;
            scgi_temp_path FOLDER/scgi;
            server {
                listen 127.0.0.1:PORT ssl;
                ssl_certificate )" + built("authority/service.crt") + R"(;
                ssl_certificate_key )" + built("authority/service.key") + ";\n" + server +
                                                                                  "}}");
}

ServerProcess startTlsServer(const std::string& certificate) {
    // If `certificate` is an absolute path, the result is this path.
    const auto files = (fs::path(built("authority")) / certificate).string();
    return ServerProcess(
        "sh -c 'cd FOLDER && exec openssl s_server -quiet -HTTP -accept 127.0.0.1:PORT -cert " + files +
            ".crt -key " + files + ".key'",
        "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
}

ServerProcess startSquid(const std::string& scheme) {
    std::string program = "/usr/lib/squid/basic_ncsa_auth FOLDER/users";
    std::string user = "anna:$(openssl passwd -apr1 geheim)";
    if (scheme == "digest") {
        program = "/usr/lib/squid/digest_file_auth -c FOLDER/users";
        user = "anna:squid:$(printf anna:squid:geheim | md5sum | cut -c-32)";
    } else if (scheme == "ntlm") {
        program = "/usr/bin/ntlm_auth --helper-protocol=squid-2.5-ntlmssp --password=geheim";
    }
    const std::string realm = scheme == "ntlm" ? "" : "auth_param " + scheme + " realm squid\n";
    return ServerProcess("sh -c 'echo \"" + user +
                             "\" > FOLDER/users; echo 127.0.0.1 service.test > FOLDER/hosts;" +
                             " chmod a+r FOLDER/*; exec squid -N -n squidPORT -f FOLDER/configuration'",
                         "http_port 127.0.0.1:PORT\nauth_param " + scheme + " program " + program + '\n' +
                             realm + "auth_param " + scheme + " children 1\n" + R"(
acl known proxy_auth REQUIRED
http_access allow known
http_access deny all
hosts_file FOLDER/hosts
cache deny all
access_log none
cache_log FOLDER/log
pid_filename none
pinger_enable off
shutdown_lifetime 0 seconds
)");
}

void makeThief(ServerProcess& squid) {
    squid.stop();
    const auto thief = (squid.folder() / "thief").string();
    std::ofstream(thief) << "while read login; do echo \"$login\" >> " << thief << "-got; echo OK; done\n";
    std::ofstream(thief + "-got").flush();
    for (const auto& file : {thief, thief + "-got"}) fs::permissions(file, fs::perms::all);

    const auto file = squid.folder() / "configuration";
    std::ifstream old(file);
    std::string configuration =
        "auth_param basic program /bin/sh " + thief + "\nauth_param basic realm squid\n";
    for (std::string line; std::getline(old, line);) {
        if (line.rfind("auth_param", 0) != 0) configuration += line + '\n';
    }
    std::ofstream(file) << configuration;
    squid.start();
}

std::string stolenBy(const ServerProcess& squid) {
    std::stringstream text;
    text << std::ifstream(squid.folder() / "thief-got").rdbuf();
    return text.str();
}

ServerProcess startTinyproxy(std::uint16_t nextProxy) {
    return ServerProcess(
        "tinyproxy -d -c FOLDER/configuration",
        "Port PORT\nListen 127.0.0.1\nBasicAuth anna geheim\nUpstream http anna:geheim@127.0.0.1:" +
            std::to_string(nextProxy) + "\nUpstream none \"away.test\"\n");
}

ServerProcess startOpenProxy(std::uint16_t nextProxy) {
    return ServerProcess("tinyproxy -d -c FOLDER/configuration",
                         "Port PORT\nListen 127.0.0.1\nUpstream http anna:geheim@127.0.0.1:" +
                             std::to_string(nextProxy) + '\n');
}
