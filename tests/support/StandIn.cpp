#include "support/StandIn.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "support/Built.h"

namespace {

std::string contents(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::string> lines(const std::string& text) {
    std::istringstream stream(text);
    std::vector<std::string> all;
    for (std::string line; std::getline(stream, line);) all.push_back(line);
    return all;
}

// The program ends with the test, even when the test crashes. Its page shows the simulated machine.
std::string commandLine(StandIn::Security security) {
    return "setpriv --pdeathsig TERM " + built("tools/service") + " --port PORT --keep FOLDER --machine \"$MACHINE_DIR\"" +
           std::string(security == StandIn::Security::None ? " --plain" : "");
}

int connectTo(std::uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0) return socket;
    close(socket);
    throw std::runtime_error("the service refuses the connection for commands");
}

} // namespace

// Opens the connection for commands at once, since later connections may be refused.
StandIn::StandIn(Security security)
    : _security(security), _server(commandLine(security)), _control(connectTo(_server.port())) {}

StandIn::~StandIn() {
    close(_control);
}

std::string StandIn::url() const {
    return (_security == Security::Tls ? "https://127.0.0.1:" : "http://127.0.0.1:") +
           std::to_string(_server.port());
}

std::string StandIn::pageUrl() const {
    return "http://127.0.0.1:" + std::to_string(_server.port()) + '/';
}

std::string StandIn::tell(const std::string& command) const {
    const auto request = "POST /control/ HTTP/1.1\r\nHost: 127.0.0.1:" + std::to_string(_server.port()) +
                         "\r\nContent-Length: " + std::to_string(command.size()) + "\r\n\r\n" + command;
    if (send(_control, request.data(), request.size(), MSG_NOSIGNAL) != static_cast<ssize_t>(request.size()))
        throw std::runtime_error("the service is gone: " + output());

    const std::string lengthField = "Content-Length: ";
    std::string answer;
    for (;;) {
        char piece[4096];
        const auto size = recv(_control, piece, sizeof(piece), 0);
        if (size <= 0) throw std::runtime_error("the service is gone: " + output());
        answer.append(piece, static_cast<std::size_t>(size));

        const auto end = answer.find("\r\n\r\n");
        if (end == std::string::npos) continue;
        const auto length = std::strtoul(&answer[answer.find(lengthField) + lengthField.size()], nullptr, 10);
        const auto text = answer.substr(end + 4);
        if (text.size() < length) continue;
        if (answer.rfind("HTTP/1.1 200 ", 0) != 0) throw std::runtime_error(command + ": " + text);
        return text;
    }
}

void StandIn::download(const std::string& path, const std::filesystem::path& file) const {
    const auto command = "curl --silent --fail --noproxy '*' --cacert '" + built("authority/authority.crt") +
                         "' --output '" + file.string() + "' '" + url() + path + "'";
    if (std::system(command.c_str()) != 0) throw std::runtime_error("there is no " + path);
}

std::vector<std::string> StandIn::links() const {
    return lines(tell("links"));
}
std::vector<std::string> StandIn::batches() const {
    return lines(contents(_server.folder() / "batches"));
}
std::vector<std::string> StandIn::events() const {
    return lines(contents(_server.folder() / "events"));
}

std::vector<std::string> StandIn::crashReports() const {
    std::vector<std::string> reports;
    for (int number = 1;; ++number) {
        const auto report = contents(_server.folder() / ("crash-" + std::to_string(number) + ".mime"));
        if (report.empty()) return reports;
        reports.push_back(report);
    }
}

std::vector<std::string> StandIn::sessionEvents(int session) const {
    return lines(contents(_server.folder() / "sessions" / std::to_string(session)));
}

std::string StandIn::output() const {
    return contents(_server.folder() / "output");
}
