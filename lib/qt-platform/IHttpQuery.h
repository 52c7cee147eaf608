#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "common/FileTransferInfo.h"
#include "common/FileTransferProgressInfo.h"
#include "qt-platform/SslError.h"

// One HTTP request and its answer. Configure it, start it once with execute, transferFile or downloadFile,
// and read the answer when the finished handler runs. After a failure the error handler runs first, then the
// finished handler with false. Letting go of the query ends the request.
class IHttpQuery {
public:
    enum class Operation : std::int32_t { Get, Post, Put, Patch, Delete };

    enum class Error : std::int32_t {
        NoError,
        ConnectionRefusedError,
        RemoteHostClosedError,
        HostNotFoundError,
        TimeoutError,
        OperationCanceledError,
        SslHandshakeFailedError,
        TemporaryNetworkFailureError,
        NetworkSessionFailedError,
        BackgroundRequestNotAllowedError,
        TooManyRedirectsError,
        InsecureRedirectError,
        UnknownNetworkError,
        ProxyConnectionRefusedError,
        ProxyConnectionClosedError,
        ProxyNotFoundError,
        ProxyTimeoutError,
        ProxyAuthenticationRequiredError,
        UnknownProxyError,
        ContentAccessDenied,
        ContentOperationNotPermittedError,
        ContentNotFoundError,
        AuthenticationRequiredError,
        ContentReSendError,
        ContentConflictError,
        ContentGoneError,
        UnknownContentError,
        ProtocolUnknownError,
        ProtocolInvalidOperationError,
        ProtocolFailure,
        InternalServerError,
        OperationNotImplementedError,
        ServiceUnavailableError,
        UnknownServerError,
    };

    // Called as tasks of the main thread.
    using FinishedHandler = std::function<void(bool success)>;
    using ErrorHandler = std::function<void(Error error)>;
    using SslErrorsHandler = std::function<void(const std::vector<SslError::ErrorCode>& errors)>;
    // Called on the thread for files; must be quick.
    using ProgressHandler = std::function<void(common::FileTransferProgressInfo progress)>;
    // Called there, too.
    using FileCheck = std::function<bool(const std::filesystem::path& place)>;

    virtual ~IHttpQuery() = default;

    virtual void setUrl(const std::string& url) = 0;
    virtual void setOperation(Operation operation) = 0;
    virtual void setHeader(const std::string& name, const std::string& value) = 0;
    virtual void setFinishedHandler(FinishedHandler handler) = 0;
    virtual void setErrorHandler(ErrorHandler handler) = 0;
    virtual void setDownloadProgressHandler(ProgressHandler handler) = 0;
    virtual void setUploadProgressHandler(ProgressHandler handler) = 0;
    virtual void setSslErrorsHandler(SslErrorsHandler handler) = 0;
    virtual void setBody(const std::string& body) = 0;
    virtual void setContentType(const std::string& contentType) = 0;
    // Without it a redirection is UnknownContentError, as somebody's page is. Never from HTTPS to HTTP.
    virtual void enableRedirects() = 0;
    // A download that turns out longer ends with OperationCanceledError. Without it there is no limit.
    // A shorter one than that is not the file, but somebody's page: UnknownContentError.
    virtual void limitDownload(std::int64_t mostBytes, std::int64_t leastBytes = 0) = 0;
    // A download that will have some size ends before it begins when there is no room for it.
    virtual void expectDownload(std::int64_t bytes) = 0;
    // A download takes the place of a file that was last changed then, in milliseconds since 1970. Beside any
    // other of its name it gets another one.
    virtual void enableReplacing(std::int64_t changed) = 0;
    // For the customer's files: a service may do there what they may, and no more. With nobody signed in they
    // wait, unless they are `alsoNobodys`.
    virtual void useCustomersRights(bool alsoNobodys) = 0;
    // Asked about the place of each file that has been opened to be sent, wherever its path has led to.
    virtual void setFileCheck(FileCheck isAllowed) = 0;

    virtual const std::vector<std::uint8_t>& responseBody() const = 0;
    virtual const std::string& responseText() const = 0;
    virtual const std::map<std::string, std::string>& responseHeaders() const = 0;
    // Upper and lower case are the same; empty when absent.
    virtual std::string responseHeader(const std::string& name) const = 0;

    virtual void execute() = 0;
    // The file takes its place when it is whole. OperationCanceledError when it can't be written, or sent as
    // it was. After an error of the way the same call can be made again: a download goes on from where it
    // was.
    virtual void downloadFile(const std::string& path) = 0;
    virtual void transferFile(const std::string& path) = 0;
    // At the end of one: what was wrong with the file or its place, and where a download is.
    virtual common::FileProblem fileProblem() const = 0;
    virtual const std::string& filePath() const = 0;
    virtual void abort() = 0;
    virtual void reset() = 0;
    // Blocks the calling thread. Negative: no limit.
    virtual bool waitForFinished(std::int32_t milliseconds) = 0;
    virtual void ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) = 0;
    // Also forgets handler calls that are already on their way.
    virtual void resetHandlers() = 0;
};

// The name of the value; "UnknownError" for any other number.
const char* toString(IHttpQuery::Error error);
