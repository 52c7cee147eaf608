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

#include "network/proxy/INetworkConnectivity.h"
#include "qt-platform/DownloadedFile.h"
#include "qt-platform/Handler.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/OwnerCalls.h"
#include "qt-platform/ProxyAuthenticator.h"
#include "qt-platform/SentFile.h"
#include "qt-platform/ServerAccessManager.h"

class HttpQuery final : public QObject, public IHttpQuery {
public:
    // Another one for each file, for as long as it is held.
    using FileThread = std::function<std::shared_ptr<QThread>()>;

    // It lives on the first thread, or on the other one when it is started with a file.
    HttpQuery(QThread& thread, FileThread fileThread, std::shared_ptr<ProxyAuthenticator> proxyAuthenticator,
              std::shared_ptr<common::ITaskQueue> queue);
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
    void limitDownload(std::int64_t mostBytes, std::int64_t leastBytes) override {
        _mostDownloadBytes = mostBytes;
        _leastDownloadBytes = leastBytes;
    }
    void expectDownload(std::int64_t bytes) override { _expectedBytes = bytes; }
    void enableReplacing(std::int64_t changed) override { _replacedTime = changed; }
    void useCustomersRights(bool alsoNobodys) override {
        _isCustomers = true;
        _isAlsoNobodys = alsoNobodys;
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

    // Moves to its thread, once.
    void settle(QThread& thread);
    void settleForFile();

    // On the query's thread.
    void internalExecute();
    void internalDownloadFile(const QString& path);
    void findPlaceInDownload();
    void takeDownloaded(const QByteArray& bytes);
    void internalTransferFile(const QString& path);
    Error finishFile(Error error);
    void internalAbort();
    void stop();
    bool prepare();
    network::INetworkConnectivity& way() const { return *_proxyAuthenticator->connectivity(); }
    void follow(QNetworkReply* reply);
    void judge(const QByteArray& beginning);
    void onReadyRead();
    void onSslErrors(const QList<QSslError>& errors);
    void onReplyFinished();
    void finish(Error error);

    // Set by the owner before the start.
    QNetworkRequest _request;
    Operation _operation = Operation::Get;
    QByteArray _body;
    std::int64_t _mostDownloadBytes = std::numeric_limits<std::int64_t>::max();
    std::int64_t _leastDownloadBytes = 0;
    std::int64_t _expectedBytes = 0;
    std::int64_t _replacedTime = 0;
    bool _isCustomers = false;
    bool _isAlsoNobodys = false;
    FileCheck _isAllowed;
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
    std::string _filePath;
    common::FileProblem _fileProblem = common::FileProblem::None;
    std::promise<void> _end;
    const std::shared_future<void> _hasEnded = _end.get_future().share();

    // Chosen on the main thread, by the first call that needs the query's thread.
    QThread& _usualThread;
    const FileThread _fileThread;
    std::shared_ptr<QThread> _heldThread;
    bool _isSettled = false;

    // At home on the query's thread.
    const OwnerCalls _owner;
    const std::shared_ptr<ProxyAuthenticator> _proxyAuthenticator;
    // A new one for each try, and with it the connection: one that says nothing more would hold the next try
    // up.
    std::unique_ptr<ServerAccessManager> _manager;
    QPointer<QNetworkReply> _reply;
    // Stays while the way is cut.
    std::unique_ptr<DownloadedFile> _download;
    // As the server calls it.
    QByteArray _downloadedVersion;
    // The reply's.
    SentFile* _upload = nullptr;
    bool _wasStopped = false;
    // Known from its first bytes on.
    std::optional<bool> _isSuccess;
    QList<QSslError> _sslErrors;
};
