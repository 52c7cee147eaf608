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

// Uploads events in batches, one request after the other, so that they arrive in their order. What the server
// has not confirmed lies in the cache.
//
// While uploads fail, batches wait, and small probes find out when the server answers again.
class LogCollector final : public QObject {
public:
    // Hears each new kind of failure.
    using FailureHandler = std::function<void(const std::string& error)>;

    LogCollector(common::Params& params, FailureHandler requestFailed);

    // The event is JSON text.
    void addEvent(const std::string& event);

    // Sends what there is, and the updater's log when that is finished or the time is up; then the process
    // quits. What could not be sent goes out at the next start.
    void finalFlush(std::chrono::seconds updaterLimit);

private:
    struct PendingRequest {
        enum class Kind { Events, Probe, Final };

        LogCache::Batch batch;
        Kind kind = Kind::Events;
        // How often it has been sent and failed, while the server took others.
        int tries = 0;
        // How many others the server had taken by the last try.
        std::uint64_t takenBefore = 0;
    };
    // In the order in which they go out.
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

    // The open batch.
    std::vector<std::string> _events;
    std::size_t _eventsSize = 0;

    std::uint64_t _lastNumber = 0;
    // On their way to the server, the first of them right now.
    Requests _runningRequests;
    bool _isSending = false;
    // Wait for the resend timer.
    Requests _pendingRequests;

    // How many the server has taken, now and when requests were last sent again.
    std::uint64_t _taken = 0;
    std::optional<std::uint64_t> _takenAtResend;
    // The network error of the last upload that failed; 0 after a success.
    int _lastError = 0;
    bool _networkDown = false;
    bool _flushStarted = false;
    // Of an updater that may go on writing.
    std::size_t _sentUpdaterEvents = 0;

    QTimer _sendTimer;
    QTimer _resendTimer;
    int _resendIntervalMs;
};

} // namespace loggerprocess
