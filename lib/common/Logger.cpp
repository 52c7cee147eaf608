#include "common/Logger.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <exception>
#include <limits>
#include <mutex>
#include <utility>
#include <vector>

#include "common/ILoggerSink.h"
#include "common/LogFlusher.h"
#include "common/LogRecord.h"
#include "common/Masking.h"
#include "common/RecordQueue.h"
#include "common/RepeatFilter.h"
#include "common/persistence/Json.h"
#include "common/persistence/JsonObjectReader.h"
#include "windows.h"

namespace common {
namespace {

constexpr int facilityWidth = 23;
constexpr std::int64_t ticksPerMilli = 10'000;
constexpr auto maximumEpochMillis = std::numeric_limits<std::int64_t>::max() / ticksPerMilli;

struct Core {
    const std::string processId = std::to_string(GetCurrentProcessId());
    std::atomic<ILogger::Level> level = ILogger::Level::Info;
    std::atomic<DWORD> mainThread = 0;

    // Log calls read the latest name without a lock, so the earlier ones stay.
    std::deque<std::string> applicationNames{""};
    std::atomic<const std::string*> application = &applicationNames.back();

    RecordQueue queue;
    RepeatFilter repeats;

    // Recursive, because a sink may use the logger. No log call ever takes it.
    std::recursive_mutex sinksMutex;
    std::vector<std::shared_ptr<ILoggerSink>> sinks;

    LogFlusher flusher{Logger::flush};
};

// Never destroyed: static objects log while the process exits.
Core& core() {
    static auto& instance = *new Core;
    return instance;
}

DWORD currentThread() {
    static thread_local const DWORD id = GetCurrentThreadId();
    return id;
}

void cutAtNul(std::string& text) {
    text.resize(std::min(text.find('\0'), text.size()));
}

LogRecord makeRecord(ILogger::Level level, const std::string& facility, const std::string& message,
                     metrics::Metric metric) {
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
    const auto now = std::chrono::system_clock::now().time_since_epoch();

    LogRecord record;
    record.app = *core().application.load();
    record.processId = core().processId;
    record.time = std::chrono::duration_cast<Ticks>(now).count();
    record.epochMillis = record.time / ticksPerMilli;
    record.threadId = std::to_string(currentThread());
    record.isMainThread = currentThread() == core().mainThread;
    record.level = level;
    record.facility = facility;
    record.message = maskMessage(message);
    cutAtNul(record.message);
    record.metric = std::move(metric);
    return record;
}

void enqueue(LogRecord record) {
    if (core().queue.push(std::move(record))) core().flusher.hurry();
}

void deliver(ILoggerSink& sink, const LogRecord& record) {
    const auto processLevel = core().level.load();
    if (record.level < std::min(sink.level.value_or(processLevel), processLevel)) return;
    try {
        sink.write(record, facilityWidth);
    } catch (const std::exception&) {
        // This sink has lost the record, and a log is no place to complain about the log.
    }
}

} // namespace

Logger::Logger(std::string name) : ILogger(std::move(name)) {
    core().flusher.addLogger();
}

Logger::~Logger() {
    core().flusher.removeLogger();
}

void Logger::init(const std::string& application, const Level& level) {
    {
        const std::lock_guard lock(core().sinksMutex);
        core().application = &core().applicationNames.emplace_back(application);
    }
    core().level = level;
    core().mainThread = currentThread();
    core().queue.clear();
    core().repeats.clear();
    core().flusher.enable();
}

void Logger::setLevel(Level level) {
    core().level = level;
}

void Logger::addSink(std::shared_ptr<ILoggerSink> sink, bool replaceSameName, bool replay) {
    // Outlives the lock: what a sink does when it is destroyed is its own business.
    std::shared_ptr<ILoggerSink> replaced;
    const std::lock_guard lock(core().sinksMutex);
    auto& sinks = core().sinks;
    if (replaceSameName) {
        const auto found = std::find_if(sinks.begin(), sinks.end(),
                                        [&](const auto& present) { return present->name == sink->name; });
        if (found != sinks.end()) {
            replaced = *found;
            sinks.erase(std::remove(sinks.begin(), sinks.end(), replaced), sinks.end());
        }
    }
    sinks.push_back(sink);
    sink->onAdded();
    if (!replay) return;
    for (const auto& record : core().queue.early()) deliver(*sink, record);
}

void Logger::flush() {
    // Taken before the queue's, so that two deliveries can't change places.
    const std::lock_guard lock(core().sinksMutex);
    auto batch = core().queue.take();
    if (batch.lost > 0) {
        batch.records.push_back(
            makeRecord(Level::Warning, "Logger",
                       std::to_string(batch.lost) + " records were lost: the log can't keep up", {}));
    }
    const auto sinks = core().sinks;
    for (const auto& record : batch.records) {
        for (const auto& sink : sinks) deliver(*sink, record);
    }
}

void Logger::shutdown() {
    core().flusher.disable();
    flush();
    core().queue.clearEarly();
    std::vector<std::shared_ptr<ILoggerSink>> sinks;
    {
        const std::lock_guard lock(core().sinksMutex);
        sinks.swap(core().sinks);
    }
    for (const auto& sink : sinks) sink->shutdown();
}

ILogger::Level Logger::level() const {
    return core().level;
}

void Logger::setSessionId(const std::string& sessionId) {
    const std::lock_guard lock(core().sinksMutex);
    for (const auto& sink : core().sinks) sink->sessionId = sessionId;
}

void Logger::logJson(const std::string& json) {
    rapidjson::Document document;
    if (!persistence::parseJson(json, document) || !document.IsObject()) return;

    LogRecord record;
    auto level = static_cast<std::uint32_t>(record.level);
    persistence::JsonObjectReader reader(document);
    reader.readString("_app", record.app)
        .readString("_processId", record.processId)
        .readInt64("_epochMillis", record.epochMillis)
        .readString("_threadId", record.threadId)
        .readBool("_isMainThread", record.isMainThread)
        .readUInt("_level", level)
        .readString("_facility", record.facility)
        .readString("_message", record.message);
    if (!reader.ok() || record.epochMillis < 0 || record.epochMillis > maximumEpochMillis) return;
    for (auto* text : {&record.app, &record.processId, &record.threadId, &record.facility, &record.message}) {
        cutAtNul(*text);
    }
    record.level = static_cast<Level>(level);
    record.time = record.epochMillis * ticksPerMilli;
    enqueue(std::move(record));
}

void Logger::log(const Level& level, const std::string& facility, const std::string& message,
                 metrics::Metric metric) {
    enqueue(makeRecord(level, facility, message, std::move(metric)));
}

void Logger::logThrottled(const std::chrono::milliseconds& interval, const Level& level,
                          const std::string& facility, const std::string& message, metrics::Metric metric) {
    if (core().repeats.admit(facility, message, interval)) log(level, facility, message, std::move(metric));
}

} // namespace common
