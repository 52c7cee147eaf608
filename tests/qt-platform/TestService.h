/*
 * Provides a local WebSocket server that echoes messages, alone or behind nginx with TLS. The echo
 * server and its links live on their own thread, and calls that touch the links are handed to that
 * thread and waited for. TestService starts nginx as a proxy to the echo server's port and adds
 * paths that refuse, require a header or answer with plain HTTP.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include <QThread>
#include <QWebSocket>
#include <QWebSocketServer>

#include "support/ServerProcess.h"

// A WebSocket server on a separate thread. It sends all messages back.
class EchoServer {
public:
    // The server is moved before its thread starts, and run() returns only after listen(), so
    // port() is valid once the constructor is done.
    EchoServer() {
        _server.moveToThread(&_thread);
        _thread.start();
        run([this] {
            // Without a port argument the system picks a free one, so servers can run side by
            // side.
            _server.listen(QHostAddress::LocalHost);
            QObject::connect(&_server, &QWebSocketServer::newConnection, &_server, [this] {
                auto* const link = _server.nextPendingConnection();
                // As children of the server, the links can be found by links().
                link->setParent(&_server);
                QObject::connect(link, &QWebSocket::textMessageReceived, link, &QWebSocket::sendTextMessage);
                QObject::connect(link, &QWebSocket::binaryMessageReceived, link,
                                 &QWebSocket::sendBinaryMessage);
            });
        });
    }
    ~EchoServer() {
        // The links must be deleted on the thread they live on, and before quit(): without an
        // event loop there, run() would wait forever.
        run([this] {
            _server.close();
            qDeleteAll(links());
        });
        _thread.quit();
        _thread.wait();
    }

    std::uint16_t port() const { return _server.serverPort(); }
    void closeLinks() {
        run([this] {
            for (auto* const link : links()) link->close();
        });
    }
    void send(const QByteArray& message, int times) {
        run([&] {
            for (auto* const link : links()) {
                for (int i = 0; i < times; ++i) link->sendBinaryMessage(message);
            }
        });
    }
    // The number of bytes that the clients have not read yet. Bytes in the buffers of the system do not
    // count.
    qint64 unread() {
        qint64 bytes = 0;
        run([&] {
            for (auto* const link : links()) bytes += link->bytesToWrite();
        });
        return bytes;
    }

private:
    QList<QWebSocket*> links() const { return _server.findChildren<QWebSocket*>(); }

    // Blocks until the call has run on the server's thread, so callers may capture locals by
    // reference. Calling it from that thread itself would deadlock.
    template <typename Call>
    void run(Call&& call) {
        QMetaObject::invokeMethod(&_server, std::forward<Call>(call), Qt::BlockingQueuedConnection);
    }

    QThread _thread;
    QWebSocketServer _server{"test", QWebSocketServer::NonSecureMode};
};

// A WebSocket server behind nginx with TLS, like the real servers. The simulated machine trusts its
// certificate.
class TestService {
public:
    TestService() { trustAuthority(); }

    std::string address(const std::string& path = "/", const std::string& host = "localhost") const {
        return "https://" + host + ":" + std::to_string(_nginx->port()) + path;
    }
    void closeLinks() { _server.closeLinks(); }
    EchoServer& server() { return _server; }
    // Ends nginx while the echo server lives on. Afterwards address() and freeze() must not be
    // called, since they use the process.
    void crash() { _nginx.reset(); }
    void freeze() const { _nginx->freeze(); }

private:
    // Declared before nginx, whose configuration contains this server's port.
    EchoServer _server;
    // A request below /private/ without the expected header gets 403. With it, the path is
    // rewritten to / and goes on to the echo server.
    std::unique_ptr<ServerProcess> _nginx{
        new ServerProcess(startNginx("location / {"
                                     "    proxy_pass http://127.0.0.1:" +
                                     std::to_string(_server.port()) +
                                     ";"
                                     "    proxy_http_version 1.1;"
                                     "    proxy_set_header Upgrade $http_upgrade;"
                                     "    proxy_set_header Connection upgrade;"
                                     "}"
                                     "location /private/ {"
                                     "    if ($http_authorization != 'Bearer geheim') { return 403; }"
                                     "    rewrite .* / last;"
                                     "}"
                                     "location /hello { return 200 hello; }"
                                     "location /403 { return 403; }"
                                     "location /503 { return 503; }"))};
};
