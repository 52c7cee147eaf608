#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include <QDeadlineTimer>
#include <QNetworkReply>
#include <QObject>
#include <QTimer>

#include "common/params/Params.h"
#include "logger-process/HttpNetworkManager.h"
#include "logger-process/LogCache.h"

namespace loggerprocess {

// Uploads events in batches, one request at a time, so that they arrive in order. The cache keeps them until
// the server has confirmed them.
//
// While uploads fail, batches wait. Small test requests find out when the server answers again.
class LogCollector final : public QObject {
public:
    // Called for each new kind of failure.
    using FailureHandler = std::function<void(const std::string& error)>;

    LogCollector(common::Params& params, FailureHandler requestFailed);

    // The event is a JSON text.
    void addEvent(const std::string& event);

    // Sends all events, and the updater's log when it is complete or the time is over. Then the process ends.
    // Events that could not be sent go out at the next start.
    void finalFlush(std::chrono::seconds updaterLimit);

private:
    struct PendingRequest {
        enum class Kind { Events, Probe, Final };

        LogCache::Batch batch;
        Kind kind = Kind::Events;
        // How often this request has failed while the server accepted others.
        int tries = 0;
        // The value of `_taken` at the last attempt.
        std::uint64_t takenBefore = 0;
    };
    // In the order of sending.
    using Requests = std::map<std::uint64_t, PendingRequest>;

    void readConfig();
    std::string takeSessionId();

    void addToBatch(std::string event);
    bool isBatchFull() const;
    std::string buildBatch(std::vector<std::string> events, std::string sessionId) const;
    LogCache::Batch closeBatch();
    void sendBatch();
    std::size_t unconfirmedBytes() const;
    void onSendTimer();

    void sendRequest();
    void onRequestFinished(std::uint64_t number, QNetworkReply& reply);
    void onRequestError(std::uint64_t number, PendingRequest request, QNetworkReply::NetworkError error,
                        const QNetworkReply& reply);
    void reportFailure(const std::string& error) const;

    void keep(std::uint64_t number, PendingRequest request);
    void holdBack();
    void setNetworkDown(bool isDown);
    void onResendTimer();
    void resendPendingRequests();

    void checkUpdaterLog(const QDeadlineTimer& limit, const std::function<void()>& done);
    void finish(const QString& error);

    common::Params& _params;
    const FailureHandler _requestFailed;
    HttpNetworkManager _http;
    LogCache _cache;

    std::string _monitoringUrl;
    std::string _hostId;
    std::string _installationId;
    std::string _companyId;
    std::string _sessionType;
    std::string _sessionId;

    // The batch that is not closed yet.
    std::vector<std::string> _events;
    std::size_t _eventsSize = 0;

    std::uint64_t _lastNumber = 0;
    // Requests to send now. The first one is under way.
    Requests _runningRequests;
    bool _isSending = false;
    // Requests that wait for the resend timer.
    Requests _pendingRequests;

    // The number of accepted requests: now, and when waiting requests were last sent again.
    std::uint64_t _taken = 0;
    std::optional<std::uint64_t> _takenAtResend;
    // The network error of the last failed upload. 0 after a success.
    int _lastError = 0;
    bool _networkDown = false;
    bool _flushStarted = false;
    // The updater may still write its log, so remember how many events were sent.
    std::size_t _sentUpdaterEvents = 0;

    QTimer _sendTimer;
    QTimer _resendTimer;
    int _resendIntervalMs;
};

} // namespace loggerprocess
