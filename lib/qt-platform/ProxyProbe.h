#pragma once

#include <functional>

#include <QByteArray>
#include <QTcpSocket>
#include <QTimer>
#include <QUrl>

#include "qt-platform/ProxySearch.h"

// Finds out why a proxy has turned a connection down. Some answer wrong credentials with a refusal instead of
// another question, and Qt does not tell that from any other trouble.
//
// Asks for the same connection once without the credentials and, where the proxy takes them in no safer form
// than the basic one, once with them. Lives on the Qt thread.
class ProxyProbe final : public QObject {
public:
    using Handler = std::function<void(bool areCredentialsRefused)>;

    // The handler is called once, within a few seconds, unless the parent goes before.
    ProxyProbe(const ProxyHost& proxy, const QUrl& target, const QString& user, const QString& password,
               Handler handler, QObject* parent);

private:
    void ask(const QByteArray& header = {});
    void onReadyRead();
    void onAnswer();
    void finish(bool areCredentialsRefused);

    const ProxyHost _proxy;
    const QByteArray _target;
    const QByteArray _credentials;
    Handler _handler;
    QTcpSocket _socket;
    QTimer _limit;
    QByteArray _answer;
    bool _areCredentialsGiven = false;
};
