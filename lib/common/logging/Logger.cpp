#include "common/logging/Logger.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <functional>
#include <mutex>
#include <utility>
#include <vector>

#include "common/Clock.h"
#include "common/logging/ILoggerSink.h"
#include "common/logging/LogFlusher.h"
#include "common/logging/LogRecord.h"
#include "common/logging/Masking.h"
#include "common/logging/RecordQueue.h"
#include "common/logging/RepeatFilter.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

constexpr int facilityWidth = 23;

// Keeps the first records above Trace for later sinks.
class EarlyRecords {
public:
    bool wants(ILogger::Level level) const { return _hasRoom && level != ILogger::Level::Trace; }

    void add(const LogRecord& record) {
        const std::lock_guard lock(_mutex);
        if (_records.size() < maximum) _records.push_back(record);
        _hasRoom = _records.size() < maximum;
    }
    std::vector<LogRecord> get() const {
        const std::lock_guard lock(_mutex);
        return _records;
    }
    void clear() {
        const std::lock_guard lock(_mutex);
        _records.clear();
        _hasRoom = true;
    }

private:
    static constexpr std::size_t maximum = 100;

    mutable std::mutex _mutex;
    std::vector<LogRecord> _records;
    std::atomic<bool> _hasRoom = true;
};

struct Core {
    const std::string processId = std::to_string(GetCurrentProcessId());
    std::atomic<ILogger::Level> level = ILogger::Level::Info;
    std::atomic<DWORD> mainThread = 0;

    // Log calls read the latest name without a lock, so earlier names are kept.
    std::deque<std::string> applicationNames{""};
    std::atomic<const std::string*> application = &applicationNames.back();

    RecordQueue queue;
    EarlyRecords earlyRecords;
    RepeatFilter repeats;

    // Recursive: a sink may use the logger. A log call never takes this lock.
    std::recursive_mutex sinksMutex;
    std::vector<std::shared_ptr<ILoggerSink>> sinks;
    // The lowest level of those sinks that have their own and take lines.
    std::atomic<ILogger::Level> lowestSinkLevel = ILogger::Level::None;

    LogFlusher flusher{Logger::flush};
};

// Never destroyed: static objects log while the process exits.
Core& core() {
    static auto& instance = *new Core;
    return instance;
}

// Held while sinks work. A sink may destroy the last logger, which must not wait for a delivery then.
class SinksLock {
public:
    SinksLock() : _lock(core().sinksMutex) { ++depth; }
    ~SinksLock() { --depth; }

    static bool isHeld() { return depth > 0; }

private:
    static thread_local int depth;

    const std::lock_guard<std::recursive_mutex> _lock;
};

thread_local int SinksLock::depth = 0;

DWORD currentThread() {
    static thread_local const DWORD id = GetCurrentThreadId();
    return id;
}

LogRecord makeRecord(const LogCall& call) {
    LogRecord record;
    record.app = *core().application.load();
    record.processId = core().processId;
    record.epochMillis = call.epochMillis;
    record.threadId = std::to_string(call.threadId);
    record.isMainThread = call.threadId == core().mainThread;
    record.level = call.level;
    record.facility = call.facility;
    record.message = call.message;
    maskMessage(record.message);
    record.message.resize(text::beginningOf(record.message, metrics::longestText).size());
    return record;
}

// Records in the queue are also given to a later sink. It may get one twice, and misses none.
void enqueue(LogRecord record) {
    if (core().earlyRecords.wants(record.level)) core().earlyRecords.add(record);
    core().flusher.call(core().queue.push(std::move(record)));
}

void enqueue(const LogCall& call) {
    if (core().earlyRecords.wants(call.level)) core().earlyRecords.add(makeRecord(call));
    // A record that no sink wants waits for the next delivery.
    const bool isWanted = call.level >= std::min(core().level.load(), core().lowestSinkLevel.load());
    core().flusher.call(core().queue.push(call, isWanted));
}

// Gives records to the sinks that want them.
class Delivery {
public:
    explicit Delivery(std::vector<std::shared_ptr<ILoggerSink>> sinks) : _sinks(std::move(sinks)) {}
    ~Delivery() {
        for (const auto& sink : _sinks) sink->flush();
    }
    Delivery(const Delivery&) = delete;
    Delivery& operator=(const Delivery&) = delete;

    void operator()(const LogRecord& record) const {
        for (const auto& sink : _sinks) {
            if (wants(*sink, record.level)) sink->write(record, facilityWidth);
        }
    }
    void operator()(const LogCall& call) const {
        const auto isWanted = [&](const auto& sink) { return sink->takesLines && wants(*sink, call.level); };
        if (std::any_of(_sinks.begin(), _sinks.end(), isWanted)) (*this)(makeRecord(call));
    }

private:
    static bool wants(const ILoggerSink& sink, ILogger::Level level) {
        const auto processLevel = core().level.load();
        return level >= std::min(sink.level.value_or(processLevel), processLevel);
    }

    const std::vector<std::shared_ptr<ILoggerSink>> _sinks;
};

ILogger::Level lowestLevel(const std::vector<std::shared_ptr<ILoggerSink>>& sinks) {
    auto lowest = ILogger::Level::None;
    for (const auto& sink : sinks) {
        if (sink->takesLines) lowest = std::min(lowest, sink->level.value_or(lowest));
    }
    return lowest;
}

} // namespace

Logger::Logger(std::string name) : ILogger(std::move(name)) {
    core().flusher.addLogger(!SinksLock::isHeld());
}

Logger::~Logger() {
    core().flusher.removeLogger(!SinksLock::isHeld());
}

void Logger::init(const std::string& application, const Level& level) {
    {
        const SinksLock lock;
        core().application = &core().applicationNames.emplace_back(application);
    }
    core().level = level;
    core().mainThread = currentThread();
    core().queue.take();
    core().repeats.clear();
    core().flusher.enable();
}

void Logger::setLevel(Level level) {
    core().level = level;
}

void Logger::addSink(std::shared_ptr<ILoggerSink> sink, bool replaceSameName, bool replay) {
    // Destroyed without the lock: a sink's end may take other locks.
    std::shared_ptr<ILoggerSink> replaced;
    const SinksLock lock;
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
    core().lowestSinkLevel = lowestLevel(sinks);
    sink->onAdded();
    if (!replay) return;
    const Delivery deliver({std::move(sink)});
    for (const auto& record : core().earlyRecords.get()) deliver(record);
}

void Logger::flush() {
    // Taken before the queue's lock, so that deliveries keep their order.
    const SinksLock lock;
    core().lowestSinkLevel = lowestLevel(core().sinks);
    const Delivery deliver(core().sinks);
    auto batch = core().queue.take();
    batch.forEach(std::cref(deliver));
    if (batch.lost() > 0) {
        const auto message = std::to_string(batch.lost()) + " records were lost: the log can't keep up";
        deliver(LogCall{util::getCurrentTimeMillis(), currentThread(), Level::Warning, "Logger", message});
    }
    core().queue.recycle(std::move(batch));
}

void Logger::shutdown() {
    core().flusher.disable();
    flush();
    core().earlyRecords.clear();
    std::vector<std::shared_ptr<ILoggerSink>> sinks;
    {
        const SinksLock lock;
        sinks.swap(core().sinks);
    }
    for (const auto& sink : sinks) sink->shutdown();
}

ILogger::Level Logger::level() const {
    return core().level;
}

void Logger::setSessionId(const std::string& sessionId) {
    const SinksLock lock;
    for (const auto& sink : core().sinks) sink->sessionId = sessionId;
}

void Logger::log(const Level& level, const std::string& facility, const std::string& message,
                 metrics::Metric metric) {
    // A message ends at its first NUL.
    const LogCall call{util::getCurrentTimeMillis(), currentThread(), level, facility, message.c_str()};
    if (metric.tag.empty()) {
        enqueue(call);
    } else {
        auto record = makeRecord(call);
        record.metric = std::move(metric);
        enqueue(std::move(record));
    }
}

void Logger::logThrottled(const std::chrono::milliseconds& interval, const Level& level,
                          const std::string& facility, const std::string& message, metrics::Metric metric) {
    if (core().repeats.admit(facility, message, interval)) log(level, facility, message, std::move(metric));
}

} // namespace common
