// The part of HttpQuery that sends and receives files.

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <iterator>
#include <optional>
#include <utility>

#include <QDateTime>
#include <QFileInfo>
#include <QLoggingCategory>

#include "platform/system/ChosenFile.h"
#include "qt-platform/HttpQuery.h"
#include "qt-platform/RelayedProxies.h"
#include "system/ConsoleUser.h"

namespace {

Q_LOGGING_CATEGORY(category, "HttpQuery")

using common::FileProblem;

// With this limit, a slow disk slows the server down. Otherwise the memory would fill up.
constexpr qint64 mostUnreadBytes = 1 << 20;
// Without progress for so long, a transfer has failed. A server may need some time after a long upload.
constexpr int longestDownloadPauseMs = 60'000;
constexpr int longestUploadPauseMs = 300'000;

constexpr int httpPartialContent = 206;

// The file's name for the header, without characters that would end it.
QString headerFileName(const QString& path) {
    auto name = QFileInfo(path).fileName();
    const auto last = std::remove_if(
        name.begin(), name.end(), [](QChar c) { return c == '"' || c.category() == QChar::Other_Control; });
    name.truncate(static_cast<int>(std::distance(name.begin(), last)));
    return name;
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
            return finish(finishFile(Error::OperationCanceledError));
        }
    }
    // In a compressed answer, a position in the file would have no meaning.
    _request.setRawHeader("Accept-Encoding", "identity");
    const auto done = _download->size();
    _request.setRawHeader("Range", done > 0 ? "bytes=" + QByteArray::number(done) + '-' : QByteArray());
    _request.setRawHeader("If-Range", done > 0 ? _downloadedVersion : QByteArray());
    _request.setTransferTimeout(longestDownloadPauseMs);
    auto* const reply = _manager->get(_request);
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

void HttpQuery::internalTransferFile(const QString& path) {
    if (!prepare()) return;
    _filePath = path.toStdString();
    _fileProblem = FileProblem::None;
    auto file = std::make_unique<SentFile>(path);
    bool isOwnerMissing = false;
    const int descriptor = [&] {
        const AsOwner owner(_usesCustomersRights);
        isOwnerMissing = owner.isMissing() && !_worksWithoutUser;
        return isOwnerMissing ? -1 : platform::openChosenFile(_filePath, _isAllowed);
    }();
    if (descriptor < 0 ||
        !file->open(descriptor, QIODevice::ReadOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle)) {
        // Nobody is signed in, or the process has too many open files: a later attempt can succeed.
        const bool isLater = isOwnerMissing || errno == EMFILE || errno == ENFILE;
        qCWarning(category).noquote()
            << "failed to open for read the requested file to transfer, file path:" << path
            << " Error:" << file->errorString();
        _fileProblem = isLater ? FileProblem::Cut : FileProblem::Unreadable;
        return finish(Error::OperationCanceledError);
    }
    const auto relayPort = std::make_shared<network::RelayPort>();
    _manager->setProxyFactory(new RelayedProxies(_proxyAuthenticator->relay(), relayPort));
    file->begin(relayPort);
    _request.setHeader(QNetworkRequest::ContentDispositionHeader,
                       QString("attachment; filename=\"" + headerFileName(path) + '"'));
    _request.setHeader(QNetworkRequest::ContentTypeHeader, "application/octet-stream");
    _request.setHeader(QNetworkRequest::ContentLengthHeader, file->size());
    _request.setTransferTimeout(longestUploadPauseMs);
    auto* const reply = _manager->put(_request, file.get());
    _upload = file.release();
    _upload->setParent(reply);
    connect(reply, &QNetworkReply::uploadProgress, this, [this](qint64 sent, qint64 total) {
        _uploadProgressHandler({total, sent, _filePath});
    });
    follow(reply);
}

// Finds out what happened to the file. Returns OperationCanceledError when the file is the problem.
HttpQuery::Error HttpQuery::finishFile(Error error) {
    if (auto* const sent = std::exchange(_upload, nullptr)) {
        if (sent->error() == QFileDevice::ReadError)
            _fileProblem = FileProblem::Unreadable;
        else if (!sent->hasWhatWasRead())
            _fileProblem = FileProblem::Changed;
    } else if (_download) {
        const AsOwner owner(_usesCustomersRights);
        if (owner.isMissing())
            _fileProblem = FileProblem::Cut;
        else if (error == Error::NoError && _download->takePlace())
            _filePath = (std::filesystem::path(_filePath).parent_path() / _download->name()).string();
        if (_fileProblem == FileProblem::None) _fileProblem = _download->problem();
    }
    const bool isOver = error == Error::NoError || error == Error::OperationCanceledError ||
                        _fileProblem != FileProblem::None;
    if (isOver) _download.reset();
    return _fileProblem == FileProblem::None ? error : Error::OperationCanceledError;
}
