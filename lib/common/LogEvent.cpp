#include "common/LogEvent.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <type_traits>
#include <utility>

#include "common/Clock.h"
#include "common/Masking.h"

namespace common {

LogEvent::LogEvent(const LogRecord& record, std::string session)
    : time(util::formatLocalTime(record.epochMillis, "%FT%T") + 'Z'),
      processId(record.processId),
      threadId(record.threadId),
      level(toString(record.level)),
      app(record.app),
      facility(record.facility),
      message(maskMessage(record.message)),
      sessionId(std::move(session)),
      metric(record.metric) {}

void LogEvent::toJson(rapidjson::Value& target, rapidjson::Document::AllocatorType& allocator) const {
    const auto add = [&](const std::string& name, rapidjson::Value value) {
        target.AddMember(rapidjson::Value(name, allocator), value, allocator);
    };
    const std::pair<const char*, const std::string&> fixed[] = {
        {"time", time}, {"processId", processId}, {"threadId", threadId}, {"level", level},
        {"app", app},   {"facility", facility},   {"message", message},   {"sessionId", sessionId},
    };
    for (const auto& [name, text] : fixed) add(name, rapidjson::Value(text, allocator));
    if (metric.tag.empty()) return;

    add("tag", rapidjson::Value(metric.tag, allocator));
    for (const auto& [name, value] : metric.values) {
        add(name, std::visit(
                      [&](const auto& content) {
                          if constexpr (std::is_same_v<std::decay_t<decltype(content)>, std::string>) {
                              return rapidjson::Value(content, allocator);
                          } else {
                              return rapidjson::Value(content);
                          }
                      },
                      value));
    }
}

std::optional<std::string> LogEvent::toJsonText() const {
    rapidjson::Document event(rapidjson::kObjectType);
    toJson(event, event.GetAllocator());
    rapidjson::StringBuffer text;
    rapidjson::Writer<rapidjson::StringBuffer> writer(text);
    if (!event.Accept(writer)) return std::nullopt;
    return std::string(text.GetString(), text.GetSize());
}

} // namespace common
