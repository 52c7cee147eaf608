#include "common/logging/LogEvent.h"

#include <type_traits>
#include <utility>

#include "common/Clock.h"
#include "common/logging/Masking.h"
#include "text/json/Json.h"
#include "text/json/JsonObjectWriter.h"

namespace common {
namespace {

rapidjson::Value toJsonValue(const metrics::MetricValue& value,
                             rapidjson::Document::AllocatorType& allocator) {
    if (const auto* text = std::get_if<std::string>(&value)) return rapidjson::Value(*text, allocator);
    return std::visit(
        [](const auto& content) {
            if constexpr (std::is_arithmetic_v<std::decay_t<decltype(content)>>) {
                return rapidjson::Value(content);
            } else {
                return rapidjson::Value();
            }
        },
        value);
}

} // namespace

LogEvent::LogEvent(const LogRecord& record, std::string session)
    : time(util::formatLocalTime(record.epochMillis, "%FT%T") + 'Z'),
      processId(record.processId),
      threadId(record.threadId),
      level(toString(record.level)),
      app(record.app),
      facility(record.facility),
      message(record.message),
      sessionId(std::move(session)),
      metric(record.metric) {
    maskMessage(message);
}

void LogEvent::toJson(rapidjson::Value& target, rapidjson::Document::AllocatorType& allocator) const {
    persistence::JsonObjectWriter(target, allocator)
        .write("time", time)
        .write("processId", processId)
        .write("threadId", threadId)
        .write("level", level)
        .write("app", app)
        .write("facility", facility)
        .write("message", message)
        .write("sessionId", sessionId);
    if (metric.tag.empty()) return;

    target.AddMember("tag", rapidjson::Value(metric.tag, allocator), allocator);
    for (const auto& [name, value] : metric.values) {
        target.AddMember(rapidjson::Value(name, allocator), toJsonValue(value, allocator), allocator);
    }
}

std::optional<std::string> LogEvent::toJsonText() const {
    rapidjson::Document event(rapidjson::kObjectType);
    toJson(event, event.GetAllocator());
    auto text = persistence::toJsonText(event);
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

} // namespace common
