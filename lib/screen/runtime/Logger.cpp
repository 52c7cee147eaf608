#include "screen/runtime/Logger.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>
#include <utility>

namespace {

constexpr std::size_t mostWriters = 10;
constexpr std::size_t longestPool = 100;

constexpr const char* levelNames[] = {"Emergency", "Alert    ", "Critical ", "Error    ", "Warning  ",
                                      "Notice   ", "Info     ", "Debug    ", "Trace    "};

QDMLogTime now() {
    const auto time = std::chrono::system_clock::now();
    const auto seconds = std::chrono::system_clock::to_time_t(time);
    const auto milliseconds =
        std::chrono::duration_cast<std::chrono::milliseconds>(time.time_since_epoch()).count() % 1000;
    std::tm local{};
    localtime_r(&seconds, &local);
    const auto field = [](auto value) { return static_cast<unsigned>(value); };
    return {field(local.tm_year + 1900), field(local.tm_mon + 1), field(local.tm_mday), field(local.tm_hour),
            field(local.tm_min),         field(local.tm_sec),     field(milliseconds)};
}

// Level name and separators are narrow texts in both formats.
constexpr auto& beginning(char) {
    return "%04u-%02u-%02u %02u:%02u:%02u.%03u - %s%s%S%s%s%s%s - ";
}
constexpr auto& beginning(wchar_t) {
    return L"%04u-%02u-%02u %02u:%02u:%02u.%03u - %hs%hs%s%hs%s%hs%s - ";
}

CQDMStringA& textOf(CQDMLogRecord& record, char) {
    return record.narrow;
}
CQDMString& textOf(CQDMLogRecord& record, wchar_t) {
    return record.wide;
}

std::shared_ptr<CQDMLogger> theLogger;

} // namespace

std::shared_ptr<CQDMLogger> QDMGetLogger() {
    return std::atomic_load(&theLogger);
}

void QDMSetLogger(std::shared_ptr<CQDMLogger> logger) {
    std::atomic_store(&theLogger, std::move(logger));
}

CQDMLogger::CQDMLogger(QDMLogLevel threshold, std::wstring_view name, bool isCompact)
    : _threshold(threshold), _name(name), _isCompact(isCompact) {}

CQDMLogger::~CQDMLogger() {
    for (const auto& writer : _writers) writer->OnDetaching();
}

bool CQDMLogger::AddWriter(std::unique_ptr<CQDMLogWriter> writer) {
    if (!writer) return false;
    auto* const added = writer.get();
    {
        const std::lock_guard lock(_mutex);
        if (_writers.size() == mostWriters) return false;
        _textForms |= writer->GetTextForms();
        _writers.push_back(std::move(writer));
    }
    added->OnAttached();
    return true;
}

void CQDMLogger::Log(CQDMLogger* logger, QDMLogLevel level, const wchar_t* tag, const wchar_t* facility,
                     const wchar_t* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    LogV(logger, level, tag, facility, format, arguments);
    va_end(arguments);
}

void CQDMLogger::LogInfo(CQDMLogger* logger, const wchar_t* tag, const wchar_t* facility,
                         const wchar_t* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    LogV(logger, QDMLogLevel::Info, tag, facility, format, arguments);
    va_end(arguments);
}

void CQDMLogger::LogA(CQDMLogger* logger, QDMLogLevel level, const char* tag, const char* facility,
                      const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    LogV(logger, level, tag, facility, format, arguments);
    va_end(arguments);
}

void CQDMLogger::LogV(CQDMLogger* logger, QDMLogLevel level, const wchar_t* tag, const wchar_t* facility,
                      const wchar_t* format, std::va_list arguments) {
    if (logger) logger->write(level, tag, facility, format, arguments);
}

void CQDMLogger::LogV(CQDMLogger* logger, QDMLogLevel level, const char* tag, const char* facility,
                      const char* format, std::va_list arguments) {
    if (logger) logger->write(level, tag, facility, format, arguments);
}

template <typename Char>
void CQDMLogger::write(QDMLogLevel level, const Char* tag, const Char* facility, const Char* format,
                       std::va_list arguments) {
    if (level > QDMLogLevel::Trace || level > _threshold) return;
    const std::lock_guard lock(_mutex);
    auto record = takeRecord();
    record->level = level;
    record->time = now();

    const auto separatorOf = [this](bool hasPart) { return hasPart || !_isCompact ? " - " : ""; };
    const auto& [year, month, day, hour, minute, second, millisecond] = record->time;
    auto& text = textOf(*record, Char());
    text.AppendFormat(beginning(Char()), year, month, day, hour, minute, second, millisecond,
                      levelNames[static_cast<std::size_t>(level)], separatorOf(!_name.IsEmpty()),
                      _name.GetText(), separatorOf(tag && *tag), tag, separatorOf(facility && *facility),
                      facility);
    text.AppendFormatV(format, arguments);
    constexpr Char end[] = {'\r', '\n'};
    text.BufAppend({end, 2});

    constexpr bool isWide = sizeof(Char) > 1;
    if (!isWide && _textForms & CQDMLogWriter::WideText) QDMAssign(record->wide, record->narrow.GetView());
    if (isWide && _textForms & CQDMLogWriter::NarrowText) QDMAssign(record->narrow, record->wide.GetView());
    dispatch(std::move(record));
}

CQDMLogger::Record CQDMLogger::takeRecord() {
    if (_pool.empty()) return std::make_unique<CQDMLogRecord>();
    auto record = std::move(_pool.back());
    _pool.pop_back();
    return record;
}

void CQDMLogger::dispatch(Record record) {
    for (std::size_t i = 0; i < _writers.size(); ++i) {
        if (_writers[i]->Write(*record)) record->writers |= 1U << i;
    }
    _inFlight.push_back(std::move(record));
    reclaim();
}

bool CQDMLogger::isIdle() {
    return std::all_of(_writers.begin(), _writers.end(), [](const auto& writer) { return writer->IsIdle(); });
}

// Removes the records that no writer needs any more.
void CQDMLogger::reclaim() {
    const bool isIdle = this->isIdle();
    const auto done = std::stable_partition(_inFlight.begin(), _inFlight.end(), [&](const Record& record) {
        return !isIdle && record->writers != 0;
    });
    for (auto record = done; record != _inFlight.end() && _pool.size() < longestPool; ++record) {
        // Keep their memory for the next records.
        (*record)->wide.Truncate(0);
        (*record)->narrow.Truncate(0);
        (*record)->writers = 0;
        _pool.push_back(std::move(*record));
    }
    _inFlight.erase(done, _inFlight.end());
}

bool CQDMLogger::WaitIdle(DWORD milliseconds) {
    const auto start = std::chrono::steady_clock::now();
    std::unique_lock lock(_mutex);
    for (const auto& writer : _writers) writer->Flush();
    while (!isIdle()) {
        lock.unlock();
        if (milliseconds != INFINITE &&
            std::chrono::steady_clock::now() - start > std::chrono::milliseconds(milliseconds)) {
            return false;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        lock.lock();
    }
    reclaim();
    return true;
}
