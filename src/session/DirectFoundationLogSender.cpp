#include "session/DirectFoundationLogSender.h"

#include <algorithm>

#include "common/AllowedHosts.h"
#include "common/Clock.h"
#include "common/Constants.h"
#include "common/logging/LogEvent.h"
#include "common/params/Parameters.h"
#include "network/EventLoopEnvironment.h"
#include "network/INetworkFactory.h"
#include "network/http/IHTTPConnection.h"
#include "text/json/Json.h"
#include "text/json/JsonObjectWriter.h"
#include "windows.h"

namespace solvane::service {
namespace {

constexpr std::size_t mostUnsent = 50;
constexpr std::int64_t firstRetryMs = 5000;
constexpr std::int64_t longestRetryMs = 3'600'000;
constexpr int retryGrowth = 4;

} // namespace

DirectFoundationLogSender::DirectFoundationLogSender(extension::IEnvironment& environment,
                                                     const common::IParams& params,
                                                     std::unique_ptr<common::ITaskQueue> queue)
    : _networkFactory(environment.networkFactory()),
      _params(params),
      _queue(std::move(queue)),
      _apiKey(params.getValue(param::MonitoringApiKey)),
      _monitoringUrl(params.getValue(param::MonitoringUrl)),
      _computerId(params.getValue(param::HostId)),
      _installationId(params.getValue(param::InstallationId)),
      _component(params.getValue(param::SessionType)),
      _retryMs(firstRetryMs) {}

DirectFoundationLogSender::~DirectFoundationLogSender() {
    _queue->finish([] {}, true);
}

std::string DirectFoundationLogSender::buildRecordsJson(const std::string& message) const {
    common::LogRecord record;
    record.app = "Service";
    record.processId = "0";
    record.threadId = std::to_string(GetCurrentThreadId());
    record.epochMillis = common::util::getCurrentTimeMillis();
    record.level = common::ILogger::Level::Fatal;
    record.facility = "FoundationLog";
    record.message = message;
    const auto sessionId = _params.getValue(param::SessionId);

    rapidjson::Document document(rapidjson::kObjectType);
    auto& allocator = document.GetAllocator();
    rapidjson::Value event(rapidjson::kObjectType), events(rapidjson::kArrayType),
        records(rapidjson::kObjectType);
    common::LogEvent(record, sessionId).toJson(event, allocator);
    events.PushBack(event, allocator);
    persistence::JsonObjectWriter(records, allocator)
        .write("installationId", _installationId)
        .write("component", _component)
        .write("computerId", _computerId)
        .write("sessionId", sessionId);
    records.AddMember("events", events, allocator);
    persistence::JsonObjectWriter(records, allocator)
        .write("platform", "win")
        .write("companyId", _params.getValue(param::CompanyId));
    document.AddMember("Records", records, allocator);

    return persistence::toJsonText(document);
}

void DirectFoundationLogSender::send(const std::string& message) {
    const auto body = buildRecordsJson(message);
    if (body.empty()) return _logger.error("Could not convert foundation message");
    keep(body);
    if (_monitoringUrl.empty()) return _logger.error("MonitoringUrl is empty");
    if (!common::isMonitoringAddress(_monitoringUrl)) return _logger.error("MonitoringUrl is forbidden");
    if (!_isBusy) sendNext();
}

void DirectFoundationLogSender::keep(const std::string& body) {
    if (_unsent.size() == mostUnsent) _unsent.pop_front();
    _unsent.push_back(body);
}

void DirectFoundationLogSender::sendNext() {
    _isBusy = !_unsent.empty();
    if (!_isBusy) return;
    const auto factory = _networkFactory.lock();
    if (!factory) return _logger.error("Failed to lock environment while trying to send events.");

    const auto body = std::move(_unsent.front());
    _unsent.pop_front();
    const auto connection = factory->GetHTTPConnection();
    auto request = connection->CreateRequest();
    request->SetMethod("POST");
    request->SetContentType("application/json");
    const auto bytes = reinterpret_cast<const unsigned char*>(body.data());
    request->SetBody({bytes, bytes + body.size()});
    request->AddHeader("Authorization", "API-KEY " + _apiKey);
    connection->Submit(_monitoringUrl + common::eventsPath, std::move(request),
                       [this, body, lifetime = std::weak_ptr<const bool>(_lifetime)](
                           network::HTTPStatusCode status, const std::unique_ptr<network::IHTTPResponse>&) {
                           if (!lifetime.expired()) onAnswer(static_cast<unsigned>(status), body);
                       });
}

void DirectFoundationLogSender::onAnswer(unsigned status, const std::string& body) {
    if (status == static_cast<unsigned>(network::HTTPStatusCode::Accepted)) {
        _retryMs = firstRetryMs;
        return sendNext();
    }
    _logger.error("Event sending request has been denied with the following status code: %u", status);
    // The server may refuse just this event, so the others go first.
    keep(body);
    _queue->push([this] { sendNext(); }, _retryMs);
    _retryMs = std::min(_retryMs * retryGrowth, longestRetryMs);
}

} // namespace solvane::service
