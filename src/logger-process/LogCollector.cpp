#include "logger-process/LogCollector.h"

#include <QCoreApplication>
#include <QLoggingCategory>
#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/Clock.h"
#include "common/Constants.h"
#include "common/Folders.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "logger-process/JsonDataTypes.h"
#include "logger-process/SessionParams.h"
#include "logger-process/UpdaterLog.h"
#include "qt-platform/QtHindrance.h"
#include "text/Random.h"
#include "windows.h"

namespace loggerprocess {
namespace {

Q_LOGGING_CATEGORY(category, "LogCollector")

constexpr std::size_t eventsInBatch = 5;
constexpr int mostTries = 20;

// When so many batches wait, new ones become larger. This sends a burst of events quickly, and leaves few
// batches after a long time offline.
constexpr std::size_t manyRequests = 25;
constexpr std::size_t largeBatchBytes = 256 * 1024;

constexpr int sendIntervalMs = 30'000;
constexpr int shortestResendIntervalMs = 5000;
constexpr int longestResendIntervalMs = 64'000;
constexpr int updaterPollMs = 1000;

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

// The server confirms a batch only with a success.
QNetworkReply::NetworkError errorOf(QNetworkReply& reply) {
    const bool isConfirmed = isSuccess(statusOf(reply), reply.rawHeader("Content-Type"), reply.readAll());
    return reply.error() == QNetworkReply::NoError && !isConfirmed ? QNetworkReply::UnknownContentError
                                                                   : reply.error();
}

std::vector<std::string> createProbeEvents() {
    const auto time = common::util::formatLocalTime(common::util::getCurrentTimeMillis(), "%FT%T");
    return {JsonDataTypes::JsonLog{time, "0", std::to_string(GetCurrentThreadId()), "Info", "LoggerProcess",
                                   "LogCollectorLog", "Try to connect to the varlow"}
                .toJsonText()};
}

} // namespace

LogCollector::LogCollector(common::Params& params, FailureHandler requestFailed)
    : _params(params), _requestFailed(std::move(requestFailed)), _resendIntervalMs(shortestResendIntervalMs) {
    readConfig();
    connect(&_sendTimer, &QTimer::timeout, this, &LogCollector::onSendTimer);
    connect(&_resendTimer, &QTimer::timeout, this, &LogCollector::onResendTimer);
    _sendTimer.start(sendIntervalMs);
    _resendTimer.start(_resendIntervalMs);

    for (auto& batch : _cache.readCachedLogs()) _pendingRequests[++_lastNumber].batch = std::move(batch);
    for (auto& event : _cache.readOpenEvents()) addToBatch(std::move(event));
    if (!_pendingRequests.empty()) resendPendingRequests();
    if (updaterLogExists()) checkUpdaterLog(QDeadlineTimer(updaterPollMs), [] {});
}

void LogCollector::readConfig() {
    const auto read = [this](const param::Parameter& parameter, const char* missing) {
        auto value = _params.getValue(parameter);
        if (value.empty()) qCWarning(category, "%s is empty", missing);
        return value;
    };
    _monitoringUrl = read(param::MonitoringUrl, "Monitoring url");
    if (!_monitoringUrl.empty() && !common::isMonitoringAddress(_monitoringUrl)) {
        qCCritical(category, "Monitoring url is forbidden");
        _monitoringUrl.clear();
    }
    _hostId = read(param::HostId, "Host id");
    _installationId = read(param::InstallationId, "Installation id");
    _companyId = _params.getValue(param::CompanyId);
    _sessionType = _params.getValue(param::SessionType, "Unattended");
    _http.setApiKey(_params.getValue(param::MonitoringApiKey));
}

void LogCollector::addEvent(const std::string& event) {
    if (!JsonDataTypes::isJsonObject(event)) {
        qCCritical(category, "Json parsing error: no object in %zu bytes", event.size());
        return;
    }
    _cache.addOpenEvent(event);
    addToBatch(event);
}

void LogCollector::addToBatch(std::string event) {
    _eventsSize += event.size();
    _events.push_back(std::move(event));
    if (isBatchFull()) sendBatch();
}

bool LogCollector::isBatchFull() const {
    const auto waiting = _runningRequests.size() + _pendingRequests.size();
    return waiting < manyRequests ? _events.size() >= eventsInBatch : _eventsSize >= largeBatchBytes;
}

// During a session, the agent has a separate parameter file. The first batch after the session still belongs
// to it.
std::string LogCollector::takeSessionId() {
    if (_sessionType != "Unattended") return _params.getValue(param::SessionId);
    const auto file = common::util::getModuleDirectory() / "params.json";
    std::error_code ignored;
    if (!std::filesystem::exists(file, ignored)) return std::exchange(_sessionId, {});
    _sessionId =
        common::JsonFileParams(file, common::IParams::AccessLevel::ReadOnly).getValue(param::SessionId);
    return _sessionId;
}

std::string LogCollector::buildBatch(std::vector<std::string> events, std::string sessionId) const {
    return JsonDataTypes::JsonRecords{_installationId,   _sessionType, _hostId,   std::move(sessionId),
                                      std::move(events), "win",        _companyId}
        .toJsonText();
}

LogCache::Batch LogCollector::closeBatch() {
    auto batch = _cache.writeCachedLogs(buildBatch(std::exchange(_events, {}), takeSessionId()));
    _cache.clearOpenEvents();
    _eventsSize = 0;
    return batch;
}

// Adds the batch after all waiting ones.
void LogCollector::sendBatch() {
    auto batch = closeBatch();
    if (unconfirmedBytes() + batch.records.size() > LogCache::mostBytes) {
        qCCritical(category, "Max Stored Pending Requests reached, possible log loss");
        return _cache.remove(batch);
    }
    const bool mustWait = _networkDown || !_pendingRequests.empty();
    (mustWait ? _pendingRequests : _runningRequests)[++_lastNumber].batch = std::move(batch);
    sendRequest();
}

std::size_t LogCollector::unconfirmedBytes() const {
    std::size_t bytes = 0;
    for (const auto* const requests : {&_runningRequests, &_pendingRequests}) {
        for (const auto& [number, request] : *requests) bytes += request.batch.records.size();
    }
    return bytes;
}

void LogCollector::onSendTimer() {
    if (!_networkDown && !_events.empty()) sendBatch();
}

void LogCollector::sendRequest() {
    if (_isSending || _runningRequests.empty()) return;
    if (_monitoringUrl.empty()) {
        qCInfo(category, "Monitoring url is empty, request token, add pending request.");
        holdBack();
        addSessionParams(_params);
        readConfig();
        if (_flushStarted) finish("Monitoring url is empty");
        return;
    }
    const auto& [number, request] = *_runningRequests.begin();
    auto* const reply =
        _http.post(_monitoringUrl + common::eventsPath, "{\"Records\":" + request.batch.records + "}");
    _isSending = true;
    connect(reply, &QNetworkReply::finished, this, [this, reply, number = number] {
        reply->deleteLater();
        _isSending = false;
        onRequestFinished(number, *reply);
        sendRequest();
    });
}

void LogCollector::onRequestFinished(std::uint64_t number, QNetworkReply& reply) {
    auto request = std::move(_runningRequests.extract(number).mapped());
    const bool isFinal = request.kind == PendingRequest::Kind::Final;
    const auto error = errorOf(reply);
    if (error == QNetworkReply::NoError) {
        qCDebug(category) << "Request was sent successfully, erasing from runningRequests with id:" << number;
        _cache.remove(request.batch);
        _lastError = 0;
        ++_taken;
        setNetworkDown(false);
    } else {
        onRequestError(number, std::move(request), error, reply);
    }
    if (_params.hasValue(param::TestLoggerProcessFailedNetwork)) reportFailure("Simulated Error");

    if (_flushStarted) {
        if (isFinal || _networkDown)
            finish(error == QNetworkReply::NoError ? QString() : reply.errorString());
    } else if (isBatchFull()) {
        sendBatch();
    }
}

void LogCollector::onRequestError(std::uint64_t number, PendingRequest request,
                                  QNetworkReply::NetworkError error, const QNetworkReply& reply) {
    const int status = statusOf(reply);
    if (error == QNetworkReply::ProtocolInvalidOperationError && status == 400) {
        qCCritical(
            category,
            "Bad request was sent to varlow, it can not process it, do not store it as pending request, "
            "possible log loss.");
        _cache.remove(request.batch);
    } else {
        // If the server takes no batches at all, this batch is not the reason.
        const bool hasTakenOthers = std::exchange(request.takenBefore, _taken) != _taken;
        if (hasTakenOthers || error != QNetworkReply::ContentAccessDenied) ++request.tries;
        keep(number, std::move(request));
    }
    qCCritical(category) << "Failed to send request with error:" << reply.errorString()
                         << "Status code:" << status;
    if (error == _lastError || error == QNetworkReply::ContentAccessDenied) return;
    reportFailure(networkErrorName(error));
    _lastError = error;
    setNetworkDown(true);
}

void LogCollector::reportFailure(const std::string& error) const {
    _requestFailed("LoggerProcess Query Error Occured, error: " + error);
}

// The request waits for the resend timer.
void LogCollector::keep(std::uint64_t number, PendingRequest request) {
    // At the end of the process, the cache keeps everything for the next start.
    if (request.kind == PendingRequest::Kind::Probe || _flushStarted) return;
    if (request.tries > mostTries) {
        qCCritical(category, "A request has failed %d times, possible log loss", request.tries);
        return _cache.remove(request.batch);
    }
    _pendingRequests.emplace(number, std::move(request));
}

void LogCollector::holdBack() {
    for (auto& [number, request] : std::exchange(_runningRequests, {})) keep(number, std::move(request));
}

void LogCollector::setNetworkDown(bool isDown) {
    if (_networkDown == isDown) return;
    _networkDown = isDown;
    if (isDown) {
        qCWarning(category, "Start network healthstate checking.");
        holdBack();
    } else {
        qCInfo(category, "Stop network healthstate checking.");
        resendPendingRequests();
    }
}

void LogCollector::onResendTimer() {
    if (!_pendingRequests.empty() || _networkDown) resendPendingRequests();
}

void LogCollector::resendPendingRequests() {
    const bool hasTakenNone = std::exchange(_takenAtResend, _taken) == _taken;
    if (_lastError == 0) {
        qCInfo(category) << "Resend" << _pendingRequests.size() << "pending request(s)";
        for (const auto& [number, request] : _pendingRequests)
            qCInfo(category) << "Resend request for the " << request.tries << ". times";
        _runningRequests.merge(_pendingRequests);
    } else {
        // With the number 0, the probe goes first.
        _runningRequests[0] = {{buildBatch(createProbeEvents(), _sessionId), {}},
                               PendingRequest::Kind::Probe};
    }

    // When nothing was accepted since the last time, wait longer: a server that refuses everything returns
    // each request at once.
    if (_pendingRequests.empty() && (_lastError != 0 || !hasTakenNone)) {
        _resendIntervalMs = shortestResendIntervalMs;
        _resendTimer.start(_resendIntervalMs);
    } else {
        _resendIntervalMs = std::min(2 * _resendIntervalMs, longestResendIntervalMs);
        _resendTimer.start(_resendIntervalMs + common::util::randomInt(0, _resendIntervalMs));
    }
    sendRequest();
}

void LogCollector::finalFlush(std::chrono::seconds updaterLimit) {
    _sendTimer.stop();
    _resendTimer.stop();
    checkUpdaterLog(QDeadlineTimer(updaterLimit), [this] {
        _flushStarted = true;
        _resendTimer.stop();
        // The time to wait for the updater is over.
        if (updaterLogExists()) removeUpdaterLog();
        _runningRequests.merge(_pendingRequests);
        _runningRequests[++_lastNumber] = {closeBatch(), PendingRequest::Kind::Final};
        sendRequest();
    });
}

void LogCollector::checkUpdaterLog(const QDeadlineTimer& limit, const std::function<void()>& done) {
    if (!updaterLogExists()) return done();
    if (!isUpdaterFinished() && !limit.hasExpired()) {
        return QTimer::singleShot(updaterPollMs, this, [=] { checkUpdaterLog(limit, done); });
    }
    const bool isFinished = isUpdaterFinished();
    const auto events = readUpdaterLog();
    for (; _sentUpdaterEvents < events.size(); ++_sentUpdaterEvents) addEvent(events[_sentUpdaterEvents]);
    if (isFinished) {
        removeUpdaterLog();
        _sentUpdaterEvents = 0;
    }
    done();
}

// Batches that were not sent stay in the cache.
void LogCollector::finish(const QString& error) {
    if (error.isEmpty()) {
        qCInfo(category, "Flush is finished successfully");
    } else {
        qCCritical(category) << "Flush is finished with error:" << error;
    }
    _runningRequests.clear();
    QCoreApplication::quit();
}

} // namespace loggerprocess
