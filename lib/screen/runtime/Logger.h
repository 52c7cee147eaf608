#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "screen/text/String.h"
#include "windef.h"

// From the most important level to the least important one.
enum class QDMLogLevel { Emergency, Alert, Critical, Error, Warning, Notice, Info, Debug, Trace };

struct QDMLogTime {
    unsigned year, month, day, hour, minute, second, millisecond;
};

// One log line. Only the text forms that a writer wants are filled.
struct CQDMLogRecord {
    CQDMString wide;
    CQDMStringA narrow;
    QDMLogTime time{};
    QDMLogLevel level = QDMLogLevel::Trace;
    // The writers that have accepted the record, one bit for each.
    std::uint32_t writers = 0;
};

// Receives the log lines.
class CQDMLogWriter {
public:
    enum TextForms : unsigned { WideText = 1, NarrowText = 2 };

    virtual ~CQDMLogWriter() = default;
    virtual void OnAttached() {}
    virtual void OnDetaching() {}
    // Called with one line at a time, on the thread that logs it. An accepted record stays valid until the
    // writer is idle.
    virtual bool Write(const CQDMLogRecord& record) = 0;
    virtual void Flush() {}
    virtual bool IsIdle() { return true; }
    virtual unsigned GetTextForms() const = 0;
};

// Passes the library's log lines to the writers. Can be used on any thread. The static functions accept a
// null logger and then do nothing.
class CQDMLogger {
public:
    // Compact lines have no separators around an empty name, tag or facility.
    explicit CQDMLogger(QDMLogLevel threshold, std::wstring_view name = {}, bool isCompact = false);
    ~CQDMLogger();
    CQDMLogger(const CQDMLogger&) = delete;
    CQDMLogger& operator=(const CQDMLogger&) = delete;

    // Returns false when there are ten writers already, or when the writer is null.
    bool AddWriter(std::unique_ptr<CQDMLogWriter> writer);
    // Less important lines are dropped at once.
    void SetThreshold(QDMLogLevel threshold) { _threshold = threshold; }

    // For the format, see QDMFormatV.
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

    // Asks the writers to finish their work. Returns false when some have not finished in time.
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
    // Records that a writer has accepted and still uses.
    std::vector<Record> _inFlight;
};

// The library's logger, or null while no log is wanted. The returned pointer stays usable when the logger is
// replaced.
std::shared_ptr<CQDMLogger> QDMGetLogger();
void QDMSetLogger(std::shared_ptr<CQDMLogger> logger);
