// The part of HttpQuery that sends and receives files.

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <iterator>
#include <optional>

#include <QDateTime>
#include <QFileInfo>
#include <QLoggingCategory>

#include "network/http/AsyncHTTPConnection.h"
#include "network/http/HTTPCookieStore.h"
#include "network/socket/AsyncSSLContext.h"
#include "platform/system/ChosenFile.h"
#include "qt-platform/HttpQuery.h"
#include "qt-platform/QtHindrance.h"
#include "qt-platform/SentFile.h"
#include "system/ConsoleUser.h"

namespace {

Q_LOGGING_CATEGORY(category, "HttpQuery")

using common::FileProblem;

// With this limit, a slow disk slows the server down. Otherwise the memory would fill up.
constexpr qint64 mostUnreadBytes = 1 << 20;

constexpr int httpPartialContent = 206;

IHttpQuery::Error toError(int httpStatus) {
    using Error = IHttpQuery::Error;
    static const std::map<int, Error> errors = {
        {401, Error::AuthenticationRequiredError},
        {403, Error::ContentAccessDenied},
        {404, Error::ContentNotFoundError},
        {409, Error::ContentConflictError},
        {410, Error::ContentGoneError},
        {500, Error::InternalServerError},
        {503, Error::ServiceUnavailableError},
    };
    const auto found = errors.find(httpStatus);
    return found == errors.end() ? Error::UnknownContentError : found->second;
}

// The file's name for the header, without characters that would end it.
std::string headerFileName(const std::string& path) {
    auto name = QFileInfo(path.c_str()).fileName();
    const auto last = std::remove_if(
        name.begin(), name.end(), [](QChar c) { return c == '"' || c.category() == QChar::Other_Control; });
    name.truncate(static_cast<int>(std::distance(name.begin(), last)));
    return name.toStdString();
}

// Has the customer's rights while a file is opened, or moved to its final name.
class AsOwner {
public:
    explicit AsOwner(bool usesCustomersRights) {
        if (usesCustomersRights) _customer.emplace();
    }
    // The customer has signed out. A Windows service must not open their files with its own rights.
    bool isMissing() const { return _customer && _customer->isMissing(); }

private:
    std::optional<common::util::AsConsoleUser> _customer;
};

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

} // namespace

void HttpQuery::internalDownloadFile(const QString& path) {
    if (!prepare()) return;
    _filePath = path.toStdString();
    _fileProblem = FileProblem::None;
    if (!_download) {
        const AsOwner owner(_usesCustomersRights);
        if (owner.isMissing()) {
            _fileProblem = FileProblem::Cut;
            return finish(Error::OperationCanceledError);
        }
        // A file that was saved there later must not be replaced.
        const bool mayReplace =
            _replacedTime != 0 && QFileInfo(path).lastModified().toMSecsSinceEpoch() == _replacedTime;
        _download = std::make_unique<DownloadedFile>(path, mayReplace);
        if (!_download->open(_expectedBytes)) {
            qCWarning(category, "failed to open for write the requested file to transfer");
            return finish(finishDownload(Error::OperationCanceledError));
        }
    }
    // In a compressed answer, a position in the file would have no meaning.
    _request.setRawHeader("Accept-Encoding", "identity");
    const auto done = _download->size();
    _request.setRawHeader("Range", done > 0 ? "bytes=" + QByteArray::number(done) + '-' : QByteArray());
    _request.setRawHeader("If-Range", done > 0 ? _downloadedVersion : QByteArray());
    auto* const reply = makeManager().get(_request);
    reply->setReadBufferSize(mostUnreadBytes);
    connect(reply, &QNetworkReply::downloadProgress, this,
            [this, reply, done](qint64 received, qint64 total) {
                const auto before = statusOf(*reply) == httpPartialContent ? done : 0;
                _downloadProgressHandler({total < 0 ? total : before + total, before + received, _filePath});
            });
    follow(reply);
}

// Keeps the received part when the server goes on from there. Otherwise starts from the beginning.
void HttpQuery::findPlaceInDownload() {
    const auto rest = "bytes " + QByteArray::number(_download->size()) + '-';
    if (statusOf(*_reply) == httpPartialContent && _reply->rawHeader("Content-Range").startsWith(rest))
        return;
    // The server can't go on in the middle of a file, or has another version now.
    _download->clear();
    _downloadedVersion = _reply->rawHeader("ETag");
    // A weak ETag does not promise the same bytes.
    if (_downloadedVersion.isEmpty() || _downloadedVersion.startsWith("W/"))
        _downloadedVersion = _reply->rawHeader("Last-Modified");
}

void HttpQuery::takeDownloaded(const QByteArray& bytes) {
    // The page that comes with a refusal is not part of the file.
    if (!*_isSuccess) return;
    const auto announced = _reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (std::max<std::int64_t>(_download->size() + bytes.size(), announced) > _mostDownloadBytes) {
        qCCritical(category, "the file is longer than allowed");
        _fileProblem = FileProblem::Lost;
        stop();
    } else if (!_download->write(bytes)) {
        stop();
    }
}

void HttpQuery::internalTransferFile(const std::string& path,
                                     const std::shared_ptr<network::AsyncService>& loop) {
    if (!prepare()) return;
    _filePath = path;
    _fileProblem = FileProblem::None;
    SentFile file;
    bool isOwnerMissing = false;
    const int descriptor = [&] {
        const AsOwner owner(_usesCustomersRights);
        isOwnerMissing = owner.isMissing() && !_worksWithoutUser;
        return isOwnerMissing ? -1 : platform::openChosenFile(_filePath, _isAllowed);
    }();
    if (descriptor < 0 || !file.open(descriptor)) {
        // Nobody is signed in, or the process has too many open files: a later attempt can succeed.
        const bool isLater = isOwnerMissing || errno == EMFILE || errno == ENFILE;
        qCWarning(category).noquote()
            << "failed to open for read the requested file to transfer, file path:" << path.c_str()
            << " Error:" << file.errorString();
        _fileProblem = isLater ? FileProblem::Cut : FileProblem::Unreadable;
        return finish(Error::OperationCanceledError);
    }
    const auto error = send(file, loop);
    _fileProblem = file.findProblem();
    finish(_fileProblem == FileProblem::None ? error : Error::OperationCanceledError);
}

// Reads the file and sends it on one thread. Qt would hand it from one thread to another in small pieces,
// which takes three times as long.
HttpQuery::Error HttpQuery::send(SentFile& file, const std::shared_ptr<network::AsyncService>& loop) {
    const auto request = std::make_shared<network::AsyncHTTPRequest>();
    request->SetMethod("PUT");
    for (const auto& name : _request.rawHeaderList())
        request->AddHeader(name.toStdString(), _request.rawHeader(name).toStdString());
    request->AddHeader("Content-Disposition", "attachment; filename=\"" + headerFileName(_filePath) + '"');
    request->redirectsLeft = 0;
    request->streamedSize = file.size();
    request->readBody = [&] {
        _uploadProgressHandler({file.size(), file.sent(), _filePath});
        const auto piece = file.read();
        // The file has become shorter, or can't be read.
        if (piece.empty() && file.sent() < file.size()) loop->IoContext().stop();
        return piece;
    };
    const network::SocketServices services{loop, std::make_shared<network::AsyncSSLContext>(),
                                           _proxyAuthenticator->connectivity()};
    const auto connection = std::make_shared<network::AsyncHTTPConnection>(
        services, std::make_shared<network::HTTPCookieStore>());
    auto error = Error::OperationCanceledError;
    connection->SubmitRequest(_request.url().toEncoded().toStdString(), request,
                              [&](network::HTTPStatusCode status, const auto& answer) {
                                  error = answer ? takeAnswer(static_cast<int>(status), *answer)
                                                 : Error::RemoteHostClosedError;
                                  loop->IoContext().stop();
                              });
    loop->IoContext().run();
    loop->Abandon();
    if (connection->askingProxy().empty()) return error;
    _proxyAuthenticator->askOwner(connection->askingProxy());
    return Error::ProxyAuthenticationRequiredError;
}

HttpQuery::Error HttpQuery::takeAnswer(int status, network::IHTTPResponse& answer) {
    const auto body = answer.TakeBody();
    _responseBody.assign(body.begin(), body.end());
    for (const auto& [name, value] : answer.AllHeaders()) _responseHeaders[name] = value;
    const QByteArray beginning(reinterpret_cast<const char*>(body.data()), static_cast<int>(body.size()));
    if (isSuccess(status, answer.GetHeader("Content-Type").c_str(), beginning)) return Error::NoError;
    connectivity().SetHindrance(network::toHindrance(static_cast<unsigned>(status)));
    return toError(status);
}

// Finds out what happened to the download. Returns OperationCanceledError when the file is the problem.
HttpQuery::Error HttpQuery::finishDownload(Error error) {
    const AsOwner owner(_usesCustomersRights);
    if (owner.isMissing())
        _fileProblem = FileProblem::Cut;
    else if (error == Error::NoError && _download->takePlace())
        _filePath = (std::filesystem::path(_filePath).parent_path() / _download->name()).string();
    if (_fileProblem == FileProblem::None) _fileProblem = _download->problem();
    const bool isOver = error == Error::NoError || error == Error::OperationCanceledError ||
                        _fileProblem != FileProblem::None;
    if (isOver) _download.reset();
    return _fileProblem == FileProblem::None ? error : Error::OperationCanceledError;
}
