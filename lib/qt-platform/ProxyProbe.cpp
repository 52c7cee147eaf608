/*
 * Sends a CONNECT request directly to a proxy and judges the status of its answer. The first
 * request carries no credentials. If the answer is 407 and offers only the basic scheme, a second
 * request carries them, and a 401 or 407 then means they are refused. Errors, the time limit and
 * other answers end in finish(false).
 */
#include "qt-platform/ProxyProbe.h"

#include <utility>

#include <QNetworkProxy>

namespace {

constexpr int patienceMs = 5'000;
constexpr int mostBytes = 65'536;

constexpr int unauthorized = 401, proxyAuthenticationRequired = 407;

QByteArray nameOf(const QUrl& url) {
    const bool isSecure = url.scheme() == "https" || url.scheme() == "wss";
    return url.host(QUrl::FullyEncoded).toLatin1() + ':' + QByteArray::number(url.port(isSecure ? 443 : 80));
}

int statusOf(const QByteArray& answer) {
    // In "HTTP/1.1 407 Denied" the three characters after the first space give 407. Anything that
    // isn't such an answer gives 0.
    return answer.startsWith("HTTP/") ? answer.mid(answer.indexOf(' ') + 1, 3).toInt() : 0;
}

// Of the ways in which the proxy takes credentials, Qt chooses the safest.
bool takesOnlyBasic(const QByteArray& answer) {
    bool isOffered = false;
    for (const auto& line : answer.split('\n')) {
        const auto field = line.trimmed().toLower();
        if (!field.startsWith("proxy-authenticate:")) continue;
        // One other scheme is enough for a no. Without any such header the result is also false.
        if (!field.mid(field.indexOf(':') + 1).trimmed().startsWith("basic")) return false;
        isOffered = true;
    }
    return isOffered;
}

} // namespace

ProxyProbe::ProxyProbe(const ProxyHost& proxy, const QUrl& target, const QString& user,
                       const QString& password, Handler handler, QObject* parent)
    : QObject(parent),
      _proxy(proxy),
      _target(nameOf(target)),
      _credentials((user + ':' + password).toUtf8().toBase64()),
      _handler(std::move(handler)) {
    // Otherwise the application's proxy settings would apply to the connection to the proxy
    // itself.
    _socket.setProxy(QNetworkProxy::NoProxy);
    connect(&_socket, &QTcpSocket::readyRead, this, &ProxyProbe::onReadyRead);
    connect(&_socket, &QTcpSocket::errorOccurred, this, [this] { finish(false); });
    connect(&_limit, &QTimer::timeout, this, [this] { finish(false); });
    // Started once, so the limit covers both requests together.
    _limit.start(patienceMs);
    ask();
}

void ProxyProbe::ask(const QByteArray& header) {
    _answer.clear();
    _socket.connectToHost(_proxy.name, _proxy.port);
    // Written before the connection stands; the socket holds the bytes until then. A header passed
    // in must bring its own line end, as the last one here closes the request.
    _socket.write("CONNECT " + _target + " HTTP/1.1\r\nHost: " + _target + "\r\n" + header + "\r\n");
}

void ProxyProbe::onReadyRead() {
    _answer += _socket.read(mostBytes - _answer.size());
    const auto end = _answer.indexOf("\r\n\r\n");
    // The header may come in pieces, so this waits for the blank line or the size limit.
    if (end < 0 && _answer.size() < mostBytes) return;
    _answer.truncate(end);
    {
        // Keeps abort() from sending signals while the answer is still to be judged.
        const QSignalBlocker blocker(_socket);
        _socket.abort();
    }
    onAnswer();
}

void ProxyProbe::onAnswer() {
    const int status = statusOf(_answer);
    if (_areCredentialsGiven) return finish(status == unauthorized || status == proxyAuthenticationRequired);
    if (status != proxyAuthenticationRequired || !takesOnlyBasic(_answer)) return finish(false);
    // Set before the second request, so that its answer is judged as final.
    _areCredentialsGiven = true;
    // Not from within the socket's own call.
    QTimer::singleShot(0, this, [this] { ask("Proxy-Authorization: Basic " + _credentials + "\r\n"); });
}

void ProxyProbe::finish(bool areCredentialsRefused) {
    // The first result counts. The handler is emptied before it is called, so a later error or
    // timeout ends here.
    if (!_handler) return;
    _limit.stop();
    deleteLater();
    std::exchange(_handler, nullptr)(areCredentialsRefused);
}
