#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "screen/text/String.h"
#include "windef.h"

// From the worst to the least.
enum class QDMLogLevel { Emergency, Alert, Critical, Error, Warning, Notice, Info, Debug, Trace };

struct QDMLogTime {
    unsigned year, month, day, hour, minute, second, millisecond;
};

// One line. Of the two forms only those are there that a writer wants.
struct CQDMLogRecord {
    CQDMString wide;
    CQDMStringA narrow;
    QDMLogTime time{};
    QDMLogLevel level = QDMLogLevel::Trace;
    // Those that have accepted it, a bit for each.
    std::uint32_t writers = 0;
};

// Where the lines go.
class CQDMLogWriter {
public:
    enum TextForms : unsigned { WideText = 1, NarrowText = 2 };

    virtual ~CQDMLogWriter() = default;
    virtual void OnAttached() {}
    virtual void OnDetaching() {}
    // One line at a time, on the thread that logs it. What it accepts stays until it is idle.
    virtual bool Write(const CQDMLogRecord& record) = 0;
    virtual void Flush() {}
    virtual bool IsIdle() { return true; }
    virtual unsigned GetTextForms() const = 0;
};

// Writes the library's lines, for any thread. Its functions accept a null logger, and then do nothing.
class CQDMLogger {
public:
    // Compact lines have no separators around an empty name, tag or facility.
    explicit CQDMLogger(QDMLogLevel threshold, std::wstring_view name = {}, bool isCompact = false);
    ~CQDMLogger();
    CQDMLogger(const CQDMLogger&) = delete;
    CQDMLogger& operator=(const CQDMLogger&) = delete;

    // False when there are ten already, or it is null.
    bool AddWriter(std::unique_ptr<CQDMLogWriter> writer);
    // What is less important is dropped before anything else is done with it.
    void SetThreshold(QDMLogLevel threshold) { _threshold = threshold; }

    // The format language is the library's own, see QDMFormatV.
    static void Log(CQDMLogger* logger, QDMLogLevel level, const wchar_t* tag, const wchar_t* facility,
                    const wchar_t* format, ...);
    static void LogInfo(CQDMLogger* logger, const wchar_t* tag, const wchar_t* facility,
                        const wchar_t* format, ...);
    static void LogV(CQDMLogger* logger, QDMLogLevel level, const wchar_t* tag, const wchar_t* facility,
                     const wchar_t* format, std::va_list arguments);
    static void LogA(CQDMLogger* logger, QDMLogLevel level, const char* tag, const char* facility,
                     const char* format, ...) __attribute__((format(printf, 5, 6)));
    static void LogV(CQDMLogger* logger, QDMLogLevel level, const char* tag, const char* facility,
                     const char* format, std::va_list arguments) __attribute__((format(printf, 5, 0)));

    // Has the writers push out what they hold. False when the time is over before all of them have.
    bool WaitIdle(DWORD milliseconds);

private:
    using Record = std::unique_ptr<CQDMLogRecord>;

    template <typename Char>
    void write(QDMLogLevel level, const Char* tag, const Char* facility, const Char* format,
               std::va_list arguments);
    Record takeRecord();
    void dispatch(Record record);
    bool isIdle();
    void reclaim();

    std::atomic<QDMLogLevel> _threshold;
    const CQDMString _name;
    const bool _isCompact;

    std::mutex _mutex;
    std::vector<std::unique_ptr<CQDMLogWriter>> _writers;
    unsigned _textForms = 0;
    std::vector<Record> _pool;
    // Accepted by a writer that has more to do with them.
    std::vector<Record> _inFlight;
};

// The library's own one, null while nobody wants its lines. Whoever has asked for it may write to it, even if
// it is replaced meanwhile.
std::shared_ptr<CQDMLogger> QDMGetLogger();
void QDMSetLogger(std::shared_ptr<CQDMLogger> logger);
