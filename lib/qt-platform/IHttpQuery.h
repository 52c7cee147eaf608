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

// One HTTP request and its answer. Configure it, then start it once with execute, transferFile or
// downloadFile. Read the answer when the finished handler runs. After a failure the error handler runs first,
// then the finished handler with false. Destroying the query ends the request.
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

    // These handlers are called as tasks of the main thread.
    using FinishedHandler = std::function<void(bool success)>;
    using ErrorHandler = std::function<void(Error error)>;
    using SslErrorsHandler = std::function<void(const std::vector<SslError::ErrorCode>& errors)>;
    // Called on the file's thread. It must be quick.
    using ProgressHandler = std::function<void(common::FileTransferProgressInfo progress)>;
    // Also called on the file's thread.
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
    // Follows redirects, but never from HTTPS to HTTP. Without this call a redirect ends with
    // UnknownContentError.
    virtual void enableRedirects() = 0;
    // A download that is longer ends with OperationCanceledError. A shorter one ends with
    // UnknownContentError: a network has probably sent its sign-in page instead.
    virtual void limitDownload(std::int64_t mostBytes, std::int64_t leastBytes = 0) = 0;
    // A download of this size fails at once when the disk has no room for it.
    virtual void expectDownload(std::int64_t bytes) = 0;
    // A download replaces the file of its name if that was last changed at this time, in milliseconds since
    // 1970. Otherwise it gets another name.
    virtual void enableReplacing(std::int64_t changed) = 0;
    // Opens and saves the file with the customer's rights, for a Windows service. While no user is signed in,
    // the transfer fails with FileProblem::Cut, unless `worksWithoutUser` is set.
    virtual void useCustomersRights(bool worksWithoutUser) = 0;
    // Called with the real path of each file that was opened to be sent. The file is only sent if the check
    // returns true.
    virtual void setFileCheck(FileCheck isAllowed) = 0;

    virtual const std::vector<std::uint8_t>& responseBody() const = 0;
    virtual const std::string& responseText() const = 0;
    virtual const std::map<std::string, std::string>& responseHeaders() const = 0;
    // The value of a header, by its name in upper or lower case. Empty when there is none.
    virtual std::string responseHeader(const std::string& name) const = 0;

    virtual void execute() = 0;
    // The file appears at the path when it is complete. A file that can't be written, or sent without a
    // change, ends with OperationCanceledError. After a network error, call downloadFile again: it goes on
    // from where it was.
    virtual void downloadFile(const std::string& path) = 0;
    virtual void transferFile(const std::string& path) = 0;
    // After a transfer: what was wrong with the file, and the path of a downloaded file.
    virtual common::FileProblem fileProblem() const = 0;
    virtual const std::string& filePath() const = 0;
    virtual void abort() = 0;
    // Blocks the calling thread. A negative number means no limit.
    virtual bool waitForFinished(std::int32_t milliseconds) = 0;
    virtual void ignoreSslErrors(const std::vector<SslError::ErrorCode>& errors) = 0;
    // Handler calls that are already posted are dropped, too.
    virtual void resetHandlers() = 0;
};

// The name of the value, or "UnknownError" for any other number.
const char* toString(IHttpQuery::Error error);
