#pragma once

#include <functional>
#include <future>
#include <limits>
#include <memory>
#include <optional>
#include <utility>

#include <QNetworkReply>
#include <QNetworkRequest>
#include <QObject>
#include <QPointer>
#include <QSslError>

#include "network/AsyncService.h"
#include "network/http/IHTTPConnection.h"
#include "network/proxy/INetworkConnectivity.h"
#include "qt-platform/DownloadedFile.h"
#include "qt-platform/Handler.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/OwnerCalls.h"
#include "qt-platform/ProxyAuthenticator.h"
#include "qt-platform/ServerAccessManager.h"

class QThreadPool;
class SentFile;

class HttpQuery final : public QObject, public IHttpQuery, public std::enable_shared_from_this<HttpQuery> {
public:
    // Returns a thread that the query keeps as long as it holds the pointer.
    using DownloadThread = std::function<std::shared_ptr<QThread>()>;

    // The query works on the first thread, or on one of the others when it transfers a file.
    HttpQuery(QThread& thread, DownloadThread downloadThread, QThreadPool& uploadThreads,
              std::shared_ptr<ProxyAuthenticator> proxyAuthenticator,
              std::shared_ptr<common::ITaskQueue> queue);
    // Ends a request under way.
    ~HttpQuery() override;

    // Drops the owner: no handler is called while the query waits for its destruction on its thread.
    void detach();

    void setUrl(const std::string& url) override;
    void setOperation(Operation operation) override { _operation = operation; }
    void setHeader(const std::string& name, const std::string& value) override;
    void setFinishedHandler(FinishedHandler handler) override { _handlers.finished = std::move(handler); }
    void setErrorHandler(ErrorHandler handler) override { _handlers.error = std::move(handler); }
    void setDownloadProgressHandler(ProgressHandler handler) override {
        _downloadProgressHandler.set(std::move(handler));
    }
    void setUploadProgressHandler(ProgressHandler handler) override {
        _uploadProgressHandler.set(std::move(handler));
    }
    void setSslErrorsHandler(SslErrorsHandler handler) override { _handlers.sslErrors = std::move(handler); }
    void setBody(const std::string& body) override { _body = QByteArray::fromStdString(body); }
    void setContentType(const std::string& contentType) override;
    void enableRedirects() override;
    void limitDownload(std::int64_t mostBytes, std::int64_t leastBytes) override {
        _mostDownloadBytes = mostBytes;
        _leastDownloadBytes = leastBytes;
    }
    void expectDownload(std::int64_t bytes) override { _expectedBytes = bytes; }
    void enableReplacing(std::int64_t changed) override { _replacedTime = changed; }
    void useCustomersRights(bool worksWithoutUser) override {
        _usesCustomersRights = true;
        _worksWithoutUser = worksWithoutUser;
    }
    void setFileCheck(FileCheck isAllowed) override { _isAllowed = std::move(isAllowed); }

    const std::vector<std::uint8_t>& responseBody() const override { return _responseBody; }
    const std::string& responseText() const override;
    const std::map<std::string, std::string>& responseHeaders() const override { return _responseHeaders; }
    std::string responseHeader(const std::string& name) const override;

    void execute() override;
    void downloadFile(const std::string& path) override;
    void transferFile(const std::string& path) override;
    common::FileProblem fileProblem() const override { return _fileProblem; }
    const std::string& filePath() const override { return _filePath; }
    void abort() override;
    bool waitForFinished(std::int32_t milliseconds) override;
    void ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) override;
    void resetHandlers() override;

private:
    struct Handlers {
        FinishedHandler finished;
        ErrorHandler error;
        SslErrorsHandler sslErrors;
    };

    template <typename Function, typename... Arguments>
    void call(Function handler, const char* missing, const Arguments&... arguments) const;

    // Moves the query to its thread, at the first call only.
    void moveToOwnThread(QThread& thread);

    // These functions run on the query's thread, or on the one that sends a file.
    void internalExecute();
    void internalDownloadFile(const QString& path);
    void findPlaceInDownload();
    void takeDownloaded(const QByteArray& bytes);
    void internalTransferFile(const std::string& path, const std::shared_ptr<network::AsyncService>& loop);
    Error send(SentFile& file, const std::shared_ptr<network::AsyncService>& loop);
    Error takeAnswer(int status, network::IHTTPResponse& answer);
    Error finishDownload(Error error);
    void internalAbort();
    void stop();
    bool prepare();
    ServerAccessManager& makeManager();
    network::INetworkConnectivity& connectivity() const { return *_proxyAuthenticator->connectivity(); }
    void follow(QNetworkReply* reply);
    void checkAnswer(const QByteArray& beginning);
    void onReadyRead();
    void onSslErrors(const QList<QSslError>& errors);
    void onReplyFinished();
    void finish(Error error);

    // The owner sets these before the start.
    QNetworkRequest _request;
    Operation _operation = Operation::Get;
    QByteArray _body;
    std::int64_t _mostDownloadBytes = std::numeric_limits<std::int64_t>::max();
    std::int64_t _leastDownloadBytes = 0;
    std::int64_t _expectedBytes = 0;
    std::int64_t _replacedTime = 0;
    bool _usesCustomersRights = false;
    bool _worksWithoutUser = false;
    FileCheck _isAllowed;
    QList<QSslError::SslError> _ignoredSslErrors;
    Handler<common::FileTransferProgressInfo> _uploadProgressHandler;
    Handler<common::FileTransferProgressInfo> _downloadProgressHandler;

    // Only used on the main thread.
    Handlers _handlers;
    // While this is not 0, handler calls are dropped: they were posted before the handlers were reset.
    int _resets = 0;
    mutable std::string _responseText;

    // Written on the query's thread. The owner may read them after the end.
    std::vector<std::uint8_t> _responseBody;
    std::map<std::string, std::string> _responseHeaders;
    std::string _filePath;
    common::FileProblem _fileProblem = common::FileProblem::None;
    std::promise<void> _end;
    const std::shared_future<void> _hasEnded = _end.get_future().share();

    // The query's thread. The first call that needs it chooses it, on the main thread.
    QThread& _usualThread;
    const DownloadThread _downloadThread;
    std::shared_ptr<QThread> _heldThread;
    QThreadPool& _uploadThreads;
    bool _hasMoved = false;

    // The loop in which a thread sends a file. Stopping it ends the transfer, also before it has begun.
    std::weak_ptr<network::AsyncService> _upload;

    // Used on the query's thread.
    const OwnerCalls _owner;
    const std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;
    // Each attempt has a new one, and so a new connection: a dead connection would delay the next attempt.
    std::unique_ptr<ServerAccessManager> _manager;
    QPointer<QNetworkReply> _reply;
    // Kept after a lost connection, so that the next attempt can go on from there.
    std::unique_ptr<DownloadedFile> _download;
    // The server's name for the version of the file.
    QByteArray _downloadedVersion;
    bool _wasStopped = false;
    // Whether the answer is the servers' own. Known after its first bytes.
    std::optional<bool> _isSuccess;
    QList<QSslError> _sslErrors;
};
