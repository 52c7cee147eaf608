#include "Connection.h"

#include <boost/asio/write.hpp>
#include <boost/beast/http/empty_body.hpp>
#include <boost/beast/http/write.hpp>
#include <boost/beast/websocket/rfc6455.hpp>

#include "Answers.h"
#include "Commands.h"
#include "Link.h"
#include "Output.h"

namespace {

class Connection {
public:
    Connection(const std::shared_ptr<Service>& service, tcp::socket socket, Yield yield)
        : _service(service),
          _stream(std::make_shared<ClientStream>(std::move(socket), service->manners)),
          _yield(yield) {}

    void run() {
        _stream->begin(_service->tls, _received, _yield);
        while (serveRequest()) continue;
        _stream->end(_yield);
    }

    // After something that was no request.
    void complain(const beast::error_code& error) {
        print({"-", error.message(), {}, {}, _stream->client()});
        if (error.category() != beast::error_code(http::error::bad_method).category()) return;
        http::response<http::empty_body> header(http::status::bad_request, 11);
        send({400, "This is no HTTP request.\n"}, header, true);
        _stream->end(_yield);
    }

private:
    // Whether another one may follow.
    bool serveRequest() {
        Request request(*_stream, _received, _yield);
        const auto response = answer(request);
        if (!response) return false;
        request.receiveBody([](std::string_view) {});

        const auto& asked = request.header();
        http::response<http::empty_body> header({}, asked.version());
        header.keep_alive(asked.keep_alive() && !response->closes);
        send(*response, header, asked.method() != http::verb::head);
        return header.keep_alive();
    }

    // Nothing when the client left before it, or had a link.
    std::optional<Response> answer(Request& request) {
        const bool isCommand = request.path().compare(0, commandPath.size(), commandPath) == 0;
        _stream->setFollowsManners(!isCommand);
        if (isCommand) return answerCommand(*_service, request);

        const auto report = [&](std::uint64_t size, const std::string& note) {
            const auto method = request.header().method_string();
            print({std::string(method), request.name(), size, note, _stream->client()});
        };
        auto& manners = _service->manners;
        if (manners.pause(_yield) && _stream->isAbandoned()) {
            report(0, "left before the answer");
            return std::nullopt;
        }
        Response response;
        if (!_stream->isSecure() && !_service->takesPlain) {
            response = {400, "This port speaks TLS.\n", "came without TLS"};
        } else if (manners.refusal) {
            response = {manners.refusal->status, "The service was told to answer this.\n"};
            response.closes = manners.refusal->closes;
        } else if (websocket::is_upgrade(request.header())) {
            std::make_shared<Link>(_service, _stream, request.name())->run(request.header(), _yield);
            return std::nullopt;
        } else {
            response = ::answer(*_service, request);
        }
        report(std::max(request.bodySize(), response.size.value_or(response.body.size())),
               std::to_string(response.status) + (response.note.empty() ? "" : ", " + response.note));
        return response;
    }

    void send(const Response& response, http::response<http::empty_body>& header, bool hasBody) {
        const std::uint64_t size = response.size.value_or(response.body.size());
        header.result(response.status);
        header.set(http::field::content_type, response.type);
        header.content_length(size);
        if (!response.fileName.empty()) {
            std::string quoted;
            for (const char c : response.fileName) quoted += c == '"' ? "\\\"" : std::string(1, c);
            header.set(http::field::content_disposition, "attachment; filename=\"" + quoted + '"');
        }
        http::async_write(*_stream, header, _yield);
        for (std::uint64_t sent = 0; hasBody && sent < size;) {
            const auto piece = std::min<std::uint64_t>(size - sent, response.body.size());
            sent += net::async_write(*_stream, net::buffer(response.body.data(), piece), _yield);
        }
    }

    const std::shared_ptr<Service> _service;
    const std::shared_ptr<ClientStream> _stream;
    const Yield _yield;
    beast::flat_buffer _received;
};

} // namespace

void serve(const std::shared_ptr<Service>& service, tcp::socket socket, Yield yield) {
    Connection connection(service, std::move(socket), yield);
    beast::error_code error;
    try {
        connection.run();
    } catch (const beast::system_error& failure) {
        error = failure.code();
    }
    // Clients also leave without a word.
    const bool hasLeft = error == http::error::end_of_stream || error == net::error::eof ||
                         error == net::ssl::error::stream_truncated;
    if (!error || hasLeft) return;
    try {
        connection.complain(error);
    } catch (const beast::system_error&) {
        // It didn't want to know.
    }
}
