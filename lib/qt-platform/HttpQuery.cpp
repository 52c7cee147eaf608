/*
 * Runs a web request away from the owner's thread and reports the outcome through the owner's
 * queue. execute() and downloadFile() post their work to the query's thread, where prepare()
 * resets the last attempt, follow() connects the reply and onReplyFinished() settles the error.
 * transferFile() uses a pool thread with a loop of its own instead, which abort() stops. These
 * ways meet in finish(), which queues the handlers and then fulfils the promise that
 * waitForFinished() waits for. The request must be set up before the start, and the response read
 * after the end.
 */
#include "qt-platform/HttpQuery.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <chrono>
#include <iterator>
#include <utility>

#include <QAuthenticator>
#include <QFileInfo>
#include <QThreadPool>
#include <boost/assert.hpp>

#include "network/proxy/ProxyRelay.h"
#include "qt-platform/MachineAuthorities.h"
#include "qt-platform/Posting.h"
#include "qt-platform/QtAddress.h"
#include "qt-platform/QtHindrance.h"
#include "qt-platform/QtSslErrors.h"

namespace {

Q_LOGGING_CATEGORY(category, "HttpQuery")

constexpr int longestSilenceMs = 60'000;
// The position is the number of the Operation, so both must keep the same order.
constexpr const char* verbs[] = {"GET", "POST", "PUT", "PATCH", "DELETE"};

// The errors that have other numbers in Qt, in the order of IHttpQuery::Error.
constexpr QNetworkReply::NetworkError renumberedErrors[] = {
    QNetworkReply::ProxyConnectionRefusedError,
    QNetworkReply::ProxyConnectionClosedError,
    QNetworkReply::ProxyNotFoundError,
    QNetworkReply::ProxyTimeoutError,
    QNetworkReply::ProxyAuthenticationRequiredError,
    QNetworkReply::UnknownProxyError,
    QNetworkReply::ContentAccessDenied,
    QNetworkReply::ContentOperationNotPermittedError,
    QNetworkReply::ContentNotFoundError,
    QNetworkReply::AuthenticationRequiredError,
    QNetworkReply::ContentReSendError,
    QNetworkReply::ContentConflictError,
    QNetworkReply::ContentGoneError,
    QNetworkReply::UnknownContentError,
    QNetworkReply::ProtocolUnknownError,
    QNetworkReply::ProtocolInvalidOperationError,
    QNetworkReply::ProtocolFailure,
    QNetworkReply::InternalServerError,
    QNetworkReply::OperationNotImplementedError,
    QNetworkReply::ServiceUnavailableError,
    QNetworkReply::UnknownServerError,
};

IHttpQuery::Error toError(QNetworkReply::NetworkError error) {
    using Error = IHttpQuery::Error;
    constexpr auto firstRenumbered = static_cast<int>(Error::ProxyConnectionRefusedError);
    // Checks only that the table has the right length. Its order must be kept by hand.
    static_assert(firstRenumbered + std::size(renumberedErrors) ==
                  static_cast<int>(Error::UnknownServerError) + 1);

    // Up to this error the numbers are the same in both enums. Behind it, the place in the table
    // counts: ContentNotFoundError is at index 8 and becomes firstRenumbered + 8.
    if (error <= QNetworkReply::InsecureRedirectError) return static_cast<Error>(error);
    const auto found = std::find(std::begin(renumberedErrors), std::end(renumberedErrors), error);
    if (found == std::end(renumberedErrors)) return Error::UnknownNetworkError;
    return static_cast<Error>(firstRenumbered + std::distance(std::begin(renumberedErrors), found));
}

} // namespace

HttpQuery::HttpQuery(QThread& thread, DownloadThread downloadThread, QThreadPool& uploadThreads,
                     std::shared_ptr<ProxyAuthenticator> proxyAuthenticator,
                     std::shared_ptr<common::ITaskQueue> queue)
    : _usualThread(thread),
      _downloadThread(std::move(downloadThread)),
      _uploadThreads(uploadThreads),
      _owner(std::move(queue)),
      _proxyAuthenticator(std::move(proxyAuthenticator)) {}

HttpQuery::~HttpQuery() {
    // The reply belongs to _manager, which is destroyed with the members, while QObject cuts the
    // connections only afterwards. Without this line, a late signal could reach a half-destroyed
    // query.
    if (_reply) _reply->disconnect(this);
}

void HttpQuery::setUrl(const std::string& url) {
    _request.setUrl(toUrl(url));
}

void HttpQuery::setHeader(const std::string& name, const std::string& value) {
    _request.setRawHeader(QByteArray::fromStdString(name), QByteArray::fromStdString(value));
}

void HttpQuery::setContentType(const std::string& contentType) {
    _request.setHeader(QNetworkRequest::ContentTypeHeader, QString::fromStdString(contentType));
}

void HttpQuery::enableRedirects() {
    _request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                          QNetworkRequest::NoLessSafeRedirectPolicy);
}

const std::string& HttpQuery::responseText() const {
    if (_responseText.empty()) {
        // The text ends at the first zero byte, so a body of "ab", zero, "cd" gives "ab". The
        // result is kept because the caller gets a reference to it.
        const auto end = std::find(_responseBody.begin(), _responseBody.end(), 0);
        const auto size = static_cast<int>(std::distance(_responseBody.begin(), end));
        const auto text = reinterpret_cast<const char*>(_responseBody.data());
        _responseText = QString::fromUtf8(text, size).toStdString();
    }
    return _responseText;
}

std::string HttpQuery::responseHeader(const std::string& name) const {
    const auto wanted = QString::fromStdString(name);
    for (const auto& [header, value] : _responseHeaders) {
        // Names of HTTP headers ignore case, so a lookup in the map by key would miss some. A
        // missing header and an empty one both give an empty string.
        if (wanted.compare(QLatin1String(header.c_str()), Qt::CaseInsensitive) == 0) return value;
    }
    return {};
}

// Only the main thread, where the query was made, can move it to another thread.
void HttpQuery::moveToOwnThread(QThread& thread) {
    // A second call does nothing, even with another thread: the query stays where its first call
    // has put it.
    if (!std::exchange(_hasMoved, true)) moveToThread(&thread);
}

void HttpQuery::execute() {
    _responseText.clear();
    moveToOwnThread(_usualThread);
    post(this, category(), "internalExecute", [this] { internalExecute(); });
}

void HttpQuery::downloadFile(const std::string& path) {
    // Kept for further attempts, which go on with the same file on the same thread.
    if (!_heldThread) _heldThread = _downloadThread();
    moveToOwnThread(*_heldThread);
    post(this, category(), "internalDownloadFile",
         [this, path = QString::fromStdString(path)] { internalDownloadFile(path); });
}

void HttpQuery::transferFile(const std::string& path) {
    const auto loop = std::make_shared<network::AsyncService>();
    // Only a weak pointer, so abort() finds the loop just as long as the transfer holds it. It is
    // set before the thread starts, so that a transfer still waiting for a thread can be stopped
    // too.
    _upload = loop;
    _uploadThreads.start([self = shared_from_this(), path, loop] {
        self->internalTransferFile(path, loop);
        // As in MainThread: the process may end before the thread's own clean-up.
        OPENSSL_thread_stop();
    });
}

void HttpQuery::abort() {
    // Stopping the loop makes send() return, and the transfer then finishes on its own thread.
    // Without a loop, there is a reply to abort, and that must happen on the query's thread.
    if (const auto loop = _upload.lock()) return loop->IoContext().stop();
    moveToOwnThread(_usualThread);
    post(this, category(), "internalAbort", [this] { internalAbort(); });
}

bool HttpQuery::waitForFinished(std::int32_t milliseconds) {
    // Zero only asks whether the end has come. A negative time waits without a limit.
    if (milliseconds >= 0)
        return _hasEnded.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
    _hasEnded.wait();
    return true;
}

void HttpQuery::ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) {
    _ignoredSslErrors = toQSslErrors(errors);
    qCWarning(category) << "ignoring SSL errors:" << _ignoredSslErrors;
}

void HttpQuery::detach() {
    if (const auto loop = _upload.lock()) loop->IoContext().stop();
    // A query that was never started has to move as well, because it is destroyed on its thread.
    moveToOwnThread(_usualThread);
    resetHandlers();
    _owner.end();
}

void HttpQuery::resetHandlers() {
    // Calls queued before the reset still find a count above 0 and are dropped. The task pushed
    // here runs after them and lowers the count, so later calls reach the new handlers. Two resets
    // in a row make it 2, and calls pass again after the second task.
    ++_resets;
    _owner.push([this] { --_resets; });
    _handlers = {};
    // Waits for a progress call that is running on another thread. After both lines, the owner can
    // destroy what the old handlers used.
    _uploadProgressHandler.set(nullptr);
    _downloadProgressHandler.set(nullptr);
}

// Works on a copy of the handler: the called function may destroy the query.
template <typename Function, typename... Arguments>
void HttpQuery::call(Function handler, const char* missing, const Arguments&... arguments) const {
    if (_resets > 0) return;
    if (handler) return handler(arguments...);
    qCWarning(category, "%s handler is missing.", missing);
}

void HttpQuery::internalExecute() {
    if (!prepare()) return;
    const auto index = static_cast<std::size_t>(_operation);
    BOOST_ASSERT_MSG(index < std::size(verbs), "unknown Operation");
    follow(makeManager().sendCustomRequest(_request, index < std::size(verbs) ? verbs[index] : "GET", _body));
}

void HttpQuery::internalAbort() {
    qCInfo(category, "internalAbort");
    if (_reply) {
        stop();
    } else {
        qCWarning(category, "internalAbort failed, reply is empty");
    }
}

void HttpQuery::stop() {
    // Set before abort(), which can emit finished before it returns. onReplyFinished() needs the
    // flag to tell a stop from a timeout.
    _wasStopped = true;
    _reply->abort();
}

// Returns false after it has already called finish(), so the caller must only return. _download is
// left alone, as the next attempt may continue it.
bool HttpQuery::prepare() {
    BOOST_ASSERT_MSG(!_reply, "HttpQuery has already used once.");
    if (_reply) _reply->disconnect(this);
    _responseBody.clear();
    _responseHeaders.clear();
    _wasStopped = false;
    _sslErrors.clear();
    // Makes the first bytes of the new answer go through checkAnswer() again.
    _isSuccess.reset();
    _request.setTransferTimeout(longestSilenceMs);
    connectivity().SetHindrance(network::Hindrance::None);

    // Qt would also open local files.
    const auto scheme = _request.url().scheme();
    if (scheme != "https" && scheme != "http") {
        qCCritical(category, "the address is not one of the web");
        finish(Error::ProtocolUnknownError);
        return false;
    }
    return true;
}

ServerAccessManager& HttpQuery::makeManager() {
    trustMachineAuthorities();
    // Replacing the manager also deletes the replies that still belong to the old one, so no reply
    // may be in use here.
    _manager = std::make_unique<ServerAccessManager>();
    connect(_manager.get(), &QNetworkAccessManager::proxyAuthenticationRequired, this,
            [this](const QNetworkProxy&, const QAuthenticator* question) {
                // The question stays unanswered, so this attempt fails with
                // ProxyAuthenticationRequiredError while the owner is asked.
                const auto& relay = *_proxyAuthenticator->relay();
                _proxyAuthenticator->askOwner(relay.askingProxy(question->realm().toStdString()));
            });
    return *_manager;
}

void HttpQuery::follow(QNetworkReply* reply) {
    _reply = reply;
    connect(reply, &QNetworkReply::readyRead, this, &HttpQuery::onReadyRead);
    connect(reply, &QNetworkReply::sslErrors, this, &HttpQuery::onSslErrors);
    connect(reply, &QNetworkReply::finished, this, &HttpQuery::onReplyFinished);
}

void HttpQuery::checkAnswer(const QByteArray& beginning) {
    // A downloaded file may be a web page itself.
    const bool mayBePage =
        _download && QFileInfo(_filePath.c_str()).suffix().contains("htm", Qt::CaseInsensitive);
    // For a file named .htm or .html, the beginning is withheld, and the status and content type
    // have to decide.
    _isSuccess = isSuccess(_reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(),
                           _reply->rawHeader("Content-Type"), mayBePage ? QByteArray() : beginning);
    // Must come before the first write, because it may empty the file or keep the part from an
    // earlier attempt.
    if (_download && *_isSuccess) findPlaceInDownload();
}

void HttpQuery::onReadyRead() {
    // Reading makes room in the reply's buffer, which is limited for downloads. Qt receives no
    // more while it is full.
    const auto bytes = _reply->readAll();
    // The verdict comes first: takeDownloaded() reads it to decide whether the bytes belong to the
    // file.
    if (!_isSuccess) checkAnswer(bytes);
    if (_download) return takeDownloaded(bytes);
    _responseBody.insert(_responseBody.end(), bytes.begin(), bytes.end());
}

void HttpQuery::onSslErrors(const QList<QSslError>& errors) {
    _sslErrors = errors;
    const auto matched = matchIgnoredSslErrors(errors, _ignoredSslErrors, category());
    // Qt wants the answer while this slot runs, so the decision can't wait for the owner. It goes
    // on only when the list covers all errors of the connection.
    if (!matched.isEmpty()) return _reply->ignoreSslErrors(matched);
    // The owner is only informed. The request fails in any case.
    _owner.push([this, codes = fromQSslErrors(errors)] { call(_handlers.sslErrors, "sslError", codes); });
}

void HttpQuery::onReplyFinished() {
    // A reply can finish with bytes that no readyRead has handed over.
    if (_reply->bytesAvailable() > 0) onReadyRead();
    // An answer without a body has not been checked yet, and _isSuccess is read below.
    if (!_isSuccess) checkAnswer({});
    auto* const reply = _reply.data();
    _reply = nullptr;
    // Deletes the reply only when control is back in the event loop, so its headers and error can
    // still be read below.
    reply->deleteLater();
    for (const auto& name : reply->rawHeaderList())
        _responseHeaders[name.toStdString()] = reply->rawHeader(name).toStdString();

    auto error = toError(reply->error());
    // Qt's transfer timeout also ends in OperationCanceledError. Without a call of stop(), it must
    // have been the timeout.
    if (error == Error::OperationCanceledError && !_wasStopped) error = Error::TimeoutError;
    const auto status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    bool hasSucceeded = *_isSuccess;
    // With a least size of 1000, a file of 300 bytes is emptied here and the error becomes
    // UnknownContentError. The download object remains, and the next attempt starts at 0.
    if (error == Error::NoError && hasSucceeded && _download && _download->size() < _leastDownloadBytes) {
        // The network has sent a sign-in page instead of the file. The next attempt must not append to it.
        _download->clear();
        hasSucceeded = false;
    }
    // A server that answers 407 is not the proxy.
    if ((error == Error::NoError && !hasSucceeded) ||
        (error == Error::ProxyAuthenticationRequiredError && status != 0))
        error = Error::UnknownContentError;
    // Status 0 means that no HTTP answer came, so the network error is examined. A refusal such as
    // 503 is judged by its status. When the connection breaks after a 200, the hindrance stays as
    // it is.
    if (error != Error::NoError) {
        qCCritical(category) << "network error:" << reply->error();
        // After a good start, a failure has many possible reasons.
        if (status == 0)
            connectivity().SetHindrance(
                findHindrance(reply->error(), _sslErrors, connectivity().GetHindrance()));
        else if (!hasSucceeded)
            connectivity().SetHindrance(network::toHindrance(static_cast<unsigned>(status)));
    }
    // finishDownload() can still change the error and the final path, so it must run before
    // finish() lets the owner read them.
    finish(_download ? finishDownload(error) : error);
}

void HttpQuery::finish(Error error) {
    const bool success = error == Error::NoError;
    _owner.push([this, success, error] {
        // When a handler runs, waitForFinished must return at once. The last line below makes it do so.
        waitForFinished(-1);
        if (!success) call(_handlers.error, "Error", error);
    });
    // Queued second, so that the error handler runs before the finished handler. This one is
    // called after a success and a failure alike.
    _owner.push([this, success] { call(_handlers.finished, "Finished", success); });
    // A promise takes its value only once, and a second set_value() would throw when a further
    // attempt ends.
    if (!waitForFinished(0)) _end.set_value();
}
