// Opens an address with the client's own network code, without Qt. It shows each step: the proxy, the
// addresses, the certificates, redirects, the answer, and what is in the way.
//
//     reach https://support.example/
//
// With a "wss:" address, each entered line is sent to the server, and each received frame is printed.
//
// The steps go to the error output, and the server's data to the standard output.

#include <termios.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>
#include <string>
#include <thread>

#include <boost/asio/post.hpp>

#include "common/logging/ILoggerSink.h"
#include "common/logging/Logger.h"
#include "common/tasks/AsioMainLoop.h"
#include "machine/ChooseMachine.h"
#include "network/EventLoopEnvironment.h"
#include "network/INetworkFactory.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/websocket/IWebSocket.h"

namespace {

using network::HTTPStatusCode;
using network::IHTTPResponse;
using network::ITCPSocket;

// Sends the log to the error output, so that a pipe on the standard output gets only what the
// server sent.
struct Terminal final : common::ILoggerSink {
    Terminal() : ILoggerSink("terminal") {}
    void write(const common::LogRecord& record, int) override {
        std::fprintf(stderr, "%-26s %s\n", record.facility.c_str(), record.message.c_str());
    }
};

// Flushes the log first, so that the steps logged so far appear before this text.
void tell(const std::string& text) {
    common::Logger::flush();
    std::fprintf(stderr, "%s\n", text.c_str());
}

// Writes by length, because a body may contain zero bytes. The flush at the end lets a reader on a
// pipe see each frame at once.
void print(const network::Bytes& bytes) {
    common::Logger::flush();
    if (!bytes.empty()) std::fwrite(bytes.data(), 1, bytes.size(), stdout);
    std::fflush(stdout);
}

// Blocks the caller until a line is entered. A secret is hidden only if the input is a terminal;
// from a pipe it is read like any other line. The end of the input gives an empty answer.
std::string ask(const char* question, bool isSecret) {
    common::Logger::flush();
    std::fputs(question, stderr);
    termios before{};
    const bool isHidden = isSecret && tcgetattr(STDIN_FILENO, &before) == 0;
    if (isHidden) {
        auto silent = before;
        silent.c_lflag &= ~static_cast<tcflag_t>(ECHO);
        tcsetattr(STDIN_FILENO, TCSAFLUSH, &silent);
    }
    std::string answer;
    std::getline(std::cin, answer);
    if (isHidden) {
        tcsetattr(STDIN_FILENO, TCSAFLUSH, &before);
        // The Enter key was not echoed either, so the line has to be ended here.
        std::fputc('\n', stderr);
    }
    return answer;
}

// One attempt goes from start() to examine(), which starts again with credentials, ends, or goes
// on to converse(). From then on, only an error code in receive() ends the loop.
class Reach {
public:
    explicit Reach(std::string address) : _address(std::move(address)) {}

    int run() {
        // Start later: a quick answer would otherwise end the loop before it begins.
        _environment.postDelayed(0, [this] { start(); });
        _loop.run();
        return _result;
    }

private:
    void start() {
        const auto onAnswer = [this](HTTPStatusCode status, std::unique_ptr<IHTTPResponse> answer) {
            examine(status, std::move(answer));
        };
        // Covers "ws:" and "wss:", in small letters only. Anything else is sent as an HTTP
        // request.
        if (_address.compare(0, 2, "ws") == 0) {
            _webSocket = _environment.networkFactory()->CreateWebSocket();
            _webSocket->Open(_address, onAnswer);
        } else {
            _environment.networkFactory()->GetHTTPConnection()->Submit(_address, onAnswer);
        }
    }

    void examine(HTTPStatusCode status, std::unique_ptr<IHTTPResponse> answer) {
        // A 407 without an answer object leads to a question for credentials and a whole new
        // attempt. This repeats until the proxy accepts them or the user is left empty.
        if (status == HTTPStatusCode::ProxyAuthenticationRequired && !answer && giveCredentials())
            return start();
        if (answer) {
            tell("The server answers with status " + std::to_string(static_cast<unsigned>(status)) + ".");
            print(answer->TakeBody());
        } else {
            tell("There is no answer.");
        }
        // The text that the customer would read.
        const auto hindrance = _environment.networkFactory()->GetNetworkConnectivity()->GetHindrance();
        if (hindrance != network::Hindrance::None) tell(toString(hindrance));
        if (_webSocket && status == HTTPStatusCode::SwitchingProtocols) return converse();
        // Any answer counts as reached: a status of 404 still gives 0, and only a missing answer
        // gives 1.
        end(answer ? 0 : 1);
    }

    // Stores the credentials under the name of the first proxy for the address, so there must be
    // at least one.
    bool giveCredentials() {
        const auto user = ask("The proxy asks for a user: ", false);
        if (user.empty()) return false;
        const auto connectivity = _environment.networkFactory()->GetNetworkConnectivity();
        const auto proxies = connectivity->FindProxy(_address);
        connectivity->GetProxyPasswords()->enter(proxies.front().name(), {user, ask("Password: ", true)});
        return true;
    }

    void converse() {
        receive();
        // Reading a line can block for ever. The thread ends with the program.
        std::thread([this, service = _environment.asyncService()] {
            for (std::string line; std::getline(std::cin, line);)
                boost::asio::post(service->IoContext(), [this, line] { send(line); });
            // After the end of the input, the connection stays open for answers that are still on
            // their way.
            boost::asio::post(service->IoContext(), [this] { closeWhenQuiet(); });
        }).detach();
    }

    // The answer to the last line may still come.
    void closeWhenQuiet() {
        // Compares the number of frames now and a second later. If it went from 4 to 5, it waits
        // another second; if it is still 5, it closes the connection.
        _environment.postDelayed(
            1000, [this, heard = _heard] { heard == _heard ? _webSocket->Close([] {}) : closeWhenQuiet(); });
    }

    // The line comes without its line break, as getline has removed it. A failure is reported but
    // does not end the conversation.
    void send(const std::string& line) {
        const auto bytes = reinterpret_cast<const unsigned char*>(line.data());
        _webSocket->Send({bytes, bytes + line.size()}, [](ITCPSocket::ErrorCode code) {
            if (code != ITCPSocket::ErrorCode::NoError) tell(std::string("Not sent: ") + ToString(code));
        });
    }

    // Each call takes one frame, so it has to call itself for the next. A closed connection is a
    // normal end with 0, any other error gives 1.
    void receive() {
        _webSocket->Receive([this](ITCPSocket::ErrorCode code, network::Bytes payload) {
            if (code != ITCPSocket::ErrorCode::NoError) {
                tell(std::string("The connection has ended: ") + ToString(code));
                return end(code == ITCPSocket::ErrorCode::ConnectionClosed ? 0 : 1);
            }
            ++_heard;
            // Room for a line break, so that each frame ends its line: a frame "ok" prints three
            // bytes.
            payload.resize(payload.size() + 1);
            *(payload.end() - 1) = '\n';
            print(payload);
            receive();
        });
    }

    void end(int result) {
        _result = result;
        _loop.stop();
    }

    const std::string _address;
    extension::EventLoopEnvironment _environment;
    // Runs on the environment's io context, so it must be declared after the environment: members
    // are created in this order and destroyed in reverse.
    common::AsioMainLoop _loop{{_environment.asyncService(), &_environment.asyncService()->IoContext()}};
    std::shared_ptr<network::IWebSocket> _webSocket;
    int _heard = 0;
    int _result = 1;
};

} // namespace

int main(int count, char** arguments) {
    if (count != 2 || arguments[1][0] == '-') {
        std::fputs("usage: reach ADDRESS\n", stderr);
        return 2;
    }
    chooseMachine(false);
    common::Logger::init("reach", common::ILogger::Level::Debug);
    common::Logger::addSink(std::make_shared<Terminal>(), true, false);
    // The temporary object is gone at the end of this line, so whatever it logs while closing
    // still comes before the shutdown of the log.
    const int result = Reach(arguments[1]).run();
    common::Logger::shutdown();
    return result;
}
