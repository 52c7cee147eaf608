#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

#include "common/SlowQuestions.h"
#include "common/logging/ILoggerSink.h"

namespace common {

// Appends a line for each record to a log file. The file is opened only for the moment of writing: others may
// read, move or delete it at any time, and what follows starts it anew. Nobody waits long for one that
// somebody holds on to.
//
// One that has grown long makes way, to a free name beside it: Ui.log to Ui_0001.log. Only the latest stay,
// so that no log fills the disk, whatever its level.
class FileSink : public ILoggerSink {
public:
    // A former run's file makes way above `rotationSize` bytes.
    explicit FileSink(std::filesystem::path path);

    void write(const LogRecord& record, int facilityWidth) override;
    void flush() override;
    // Two empty lines separate the runs of a process.
    void onAdded() override;

    virtual std::string formatLine(const LogRecord& record, int facilityWidth);

    static constexpr std::uint32_t rotationSize = 1024 * 1024;
    // One run's lines stay together for longer.
    static constexpr std::uint32_t longestRun = 8 * rotationSize;
    static constexpr std::size_t mostOldFiles = 5;

private:
    void append(std::string_view text);
    // False when the disk still keeps what it was told before.
    bool tellDisk(std::function<void()> order);

    const std::filesystem::path _path;
    std::string _pending;
    SlowQuestions<bool> _disk;
};

// Gives the process its log file, named after the program and the suffix, in the application-data folder.
std::filesystem::path addFileSink(const std::string& program, const std::wstring& suffix);

} // namespace common
