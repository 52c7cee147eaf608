#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "common/logging/ILoggerSink.h"

namespace common {

// Appends a line for each record to a log file, which is open only for the moment of writing: others may
// read, move or delete it at any time.
//
// A long one makes way to a free name beside it: Ui.log to Ui_0001.log. Only the latest stay.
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

    const std::filesystem::path _path;
    std::string _pending;
};

// Gives the process its log file, named after the program and the suffix, in the application-data folder.
std::filesystem::path addFileSink(const std::string& program, const std::wstring& suffix);

} // namespace common
