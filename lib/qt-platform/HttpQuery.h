#pragma once

#include <functional>
#include <future>
#include <limits>
#include <memory>

#include <QNetworkReply>
#include <QNetworkRequest>
#include <QObject>
#include <QPointer>
#include <QSslError>

#include "qt-platform/DownloadedFile.h"
#include "qt-platform/Handler.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/NetworkAccess.h"
#include "qt-platform/OwnerCalls.h"
#include "qt-platform/ProxyAuthenticator.h"

class HttpQuery final : public QObject, public IHttpQuery {
public:
    using Network = std::function<NetworkAccess&()>;

    // It lives on the thread of the first network, or of the other one when it is started with a file.
    HttpQuery(NetworkAccess& network, Network fileNetwork, std::shared_ptr<common::ITaskQueue> queue);
    // Ends the request if it is under way.
    ~HttpQuery() override;

    // For the owner that lets go: the query must not call anybody while it waits for its end on its thread.
    void detach();

    void setUrl(const std::string& url) override;
    void setOperation(Operation operation) override { _operation = operation; }
    void setHeader(const std::string& name, const std::string& value) override;
    void setFinishedHandler(FinishedHandler handler) override;
    void setErrorHandler(ErrorHandler handler) override;
    void setDownloadProgressHandler(ProgressHandler handler) override;
    void setUploadProgressHandler(ProgressHandler handler) override;
    void setSslErrorsHandler(SslErrorsHandler handler) override;
    void setBody(const std::string& body) override;
    void setContentType(const std::string& contentType) override;
    void enableRedirects() override;
    void limitDownload(std::int64_t mostBytes) override { _mostDownloadBytes = mostBytes; }

    const std::vector<std::uint8_t>& responseBody() const override { return _responseBody; }
    const std::string& responseText() const override;
    const std::map<std::string, std::string>& responseHeaders() const override { return _responseHeaders; }
    std::string responseHeader(const std::string& name) const override;

    void execute() override;
    void downloadFile(const std::string& path) override;
    void transferFile(const std::string& path) override;
    void abort() override;
    void reset() override;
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

    // Moves to the network's thread, once.
    void settle(NetworkAccess& network);

    // On the query's thread.
    void internalExecute();
    void internalDownloadFile(const QString& path);
    void internalTransferFile(const QString& path);
    void internalAbort();
    void stop();
    bool prepare();
    void follow(QNetworkReply* reply);
    void onReadyRead();
    void onSslErrors(const QList<QSslError>& errors);
    void onReplyFinished();
    void finish(Error error);

    // Set by the owner before the start.
    QNetworkRequest _request;
    Operation _operation = Operation::Get;
    QByteArray _body;
    std::int64_t _mostDownloadBytes = std::numeric_limits<std::int64_t>::max();
    QList<QSslError::SslError> _ignoredSslErrors;
    Handler<common::FileTransferProgressInfo> _uploadProgressHandler;
    Handler<common::FileTransferProgressInfo> _downloadProgressHandler;

    // Only ever touched on the main thread.
    Handlers _handlers;
    // While not 0, calls come in that were on their way when the handlers were reset.
    int _resets = 0;
    mutable std::string _responseText;

    // Filled on the query's thread, and the owner's from the end on.
    std::vector<std::uint8_t> _responseBody;
    std::map<std::string, std::string> _responseHeaders;
    std::promise<void> _end;
    const std::shared_future<void> _hasEnded = _end.get_future().share();

    // Chosen on the main thread, by the first call that needs the query's thread.
    NetworkAccess* _network;
    const Network _fileNetwork;
    bool _isSettled = false;

    // At home on the query's thread.
    const OwnerCalls _owner;
    QPointer<QNetworkReply> _reply;
    std::string _filePath;
    std::unique_ptr<DownloadedFile> _download;
    bool _wasStopped = false;
};
