// A query's file, that it brings or sends.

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

// Of a download, so that a slow disk slows the server down instead of filling the memory.
constexpr qint64 mostUnreadBytes = 1 << 20;
// A file that does not move for so long will not move any more. A server may want some time for a long one
// that it has got.
constexpr int longestDownloadPauseMs = 60'000;
constexpr int longestUploadPauseMs = 300'000;

constexpr int httpPartialContent = 206;

// The name as the server is told of it: without what would end the header that it stands in.
QString headerFileName(const QString& path) {
    auto name = QFileInfo(path).fileName();
    const auto last = std::remove_if(
        name.begin(), name.end(), [](QChar c) { return c == '"' || c.category() == QChar::Other_Control; });
    name.truncate(static_cast<int>(std::distance(name.begin(), last)));
    return name;
}

// While a file is opened, or put in its place.
class AsOwner {
public:
    explicit AsOwner(bool isCustomers) {
        if (isCustomers) _customer.emplace();
    }
    // They have just signed out. Theirs is not done with the system's rights.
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
        const AsOwner owner(_isCustomers);
        if (owner.isMissing()) {
            _fileProblem = FileProblem::Cut;
            return finish(Error::OperationCanceledError);
        }
        // What somebody has saved there since is not what may be replaced.
        const bool mayReplace =
            _replacedTime != 0 && QFileInfo(path).lastModified().toMSecsSinceEpoch() == _replacedTime;
        _download = std::make_unique<DownloadedFile>(path, mayReplace);
        if (!_download->open(_expectedBytes)) {
            qCWarning(category, "failed to open for write the requested file to transfer");
            return finish(finishFile(Error::OperationCanceledError));
        }
    }
    // A place in the file would be none in what is packed.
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

// Somebody's page has none: what has arrived before it stays.
void HttpQuery::findPlaceInDownload() {
    const auto rest = "bytes " + QByteArray::number(_download->size()) + '-';
    if (statusOf(*_reply) == httpPartialContent && _reply->rawHeader("Content-Range").startsWith(rest))
        return;
    // Not every server can go on in the middle, and none does when it has another file there by now.
    _download->clear();
    _downloadedVersion = _reply->rawHeader("ETag");
    // A weak one tells versions apart that differ in their meaning, and not in their bytes.
    if (_downloadedVersion.isEmpty() || _downloadedVersion.startsWith("W/"))
        _downloadedVersion = _reply->rawHeader("Last-Modified");
}

void HttpQuery::takeDownloaded(const QByteArray& bytes) {
    // The page that comes with a refusal is no part of the file.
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
        const AsOwner owner(_isCustomers);
        isOwnerMissing = owner.isMissing() && !_isAlsoNobodys;
        return isOwnerMissing ? -1 : platform::openChosenFile(_filePath, _isAllowed);
    }();
    if (descriptor < 0 ||
        !file->open(descriptor, QIODevice::ReadOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle)) {
        // Or so many are open at once that there is no room for another.
        const bool isLater = isOwnerMissing || errno == EMFILE || errno == ENFILE;
        qCWarning(category).noquote()
            << "failed to open for read the requested file to transfer, file path:" << path
            << " Error:" << file->errorString();
        _fileProblem = isLater ? FileProblem::Cut : FileProblem::Unreadable;
        return finish(Error::OperationCanceledError);
    }
    const auto door = std::make_shared<network::Door>();
    _manager->setProxyFactory(new RelayedProxies(_proxyAuthenticator->relay(), door));
    file->begin(door);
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

// What has become of the file, beside the way.
HttpQuery::Error HttpQuery::finishFile(Error error) {
    if (auto* const sent = std::exchange(_upload, nullptr)) {
        if (sent->error() == QFileDevice::ReadError)
            _fileProblem = FileProblem::Unreadable;
        else if (!sent->hasWhatWasRead())
            _fileProblem = FileProblem::Changed;
    } else if (_download) {
        const AsOwner owner(_isCustomers);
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
