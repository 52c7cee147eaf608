#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "common/logging/ILoggerSink.h"

namespace common {

// Writes each record as a line into a log file. The file is open only while it is written: users may read,
// move or delete it.
//
// A long file is renamed: Ui.log becomes Ui_0001.log. Only the latest stay.
class FileSink final : public ILoggerSink {
public:
    // Renames the last run's file when it is longer than `rotationSize`.
    explicit FileSink(std::filesystem::path path);

    void write(const LogRecord& record, int facilityWidth) override;
    void flush() override;
    // Writes two empty lines between the runs of a process.
    void onAdded() override;

    static constexpr std::uint32_t rotationSize = 1024 * 1024;
    // The file of one run may become longer than that.
    static constexpr std::uint32_t longestRun = 8 * rotationSize;
    static constexpr std::size_t mostOldFiles = 5;

private:
    void append(std::string_view text);

    const std::filesystem::path _path;
    std::string _pending;
};

// Adds the process's log file in the application-data folder. Its name is the program's with the suffix.
std::filesystem::path addFileSink(const std::string& program, const std::wstring& suffix);

} // namespace common
