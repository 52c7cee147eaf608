/*
 * Runs the server and its sockets on one thread, while the public calls come from another. Work is
 * handed to that thread and waited for, so the port is known when the constructor returns. The
 * sockets are children of the server, which is how they are found again for closing.
 */
#pragma once

#include <cstdint>
#include <utility>

#include <QThread>
#include <QWebSocket>
#include <QWebSocketServer>

// A WebSocket server on a thread of its own, which sends back what it gets.
class EchoServer {
public:
    EchoServer() {
        _server.moveToThread(&_thread);
        _thread.start();
        run([this] {
            _server.listen(QHostAddress::LocalHost);
            QObject::connect(&_server, &QWebSocketServer::newConnection, &_server, [this] {
                auto* const link = _server.nextPendingConnection();
                link->setParent(&_server);
                QObject::connect(link, &QWebSocket::textMessageReceived, link, &QWebSocket::sendTextMessage);
                QObject::connect(link, &QWebSocket::binaryMessageReceived, link,
                                 &QWebSocket::sendBinaryMessage);
            });
        });
    }
    ~EchoServer() {
        // This comes before the thread quits: afterwards nobody would handle the call, and the
        // wait for it would not end.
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

private:
    QList<QWebSocket*> links() const { return _server.findChildren<QWebSocket*>(); }

    // Must not be called on the server's own thread, which would then wait for itself.
    template <typename Call>
    void run(Call&& call) {
        QMetaObject::invokeMethod(&_server, std::forward<Call>(call), Qt::BlockingQueuedConnection);
    }

    QThread _thread;
    QWebSocketServer _server{"test", QWebSocketServer::NonSecureMode};
};
